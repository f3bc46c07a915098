import type { ScanMode } from '../../core/models/scan-mode'
import type { UserPartsInfo } from '../../core/models/user-parts-info'
import { useHourlyRender } from '../../core/use-hourly-render'
import { RadioMark, Icon, Pressable } from '../../design-system'
import { type Text, useText } from '../../l10n'
import { daysSince } from './scan-age'
import { PartsSourceIcon } from './source-icon'
import { PartsSourcePreview } from './source-preview'
import styles from './source-row.module.css'
import { hasParts } from './user-parts-bloc'

const titles: Record<ScanMode, Text> = {
  single: 'Quick Play',
  collection: 'My sets',
  multiscan: 'My pockets',
}

/** Texts for a source without bricks. */
const invitations: Record<ScanMode, { title: Text; text: Text }> = {
  single: { title: 'Scan for a quick play', text: 'Match ideas with the\u00a0bricks you have' },
  collection: { title: 'My sets', text: 'Rebuild or simply keep track' },
  multiscan: { title: 'Craft a pocket', text: 'Use as many bricks as you want' },
}

interface SourceRowProps {
  mode: ScanMode
  data: UserPartsInfo
  isSelected: boolean
  /** Whether the row is one of several in an open list. A closed list shows only the selected source. */
  isOpen: boolean
  onTap: () => void
}

export function SourceRow({ mode, data, isSelected, isOpen, onTap }: SourceRowProps) {
  const t = useText()
  const isFilled = hasParts(data, mode)
  const isDemo = mode === 'single' && data.isDemo
  useHourlyRender()
  const days = mode === 'single' ? daysSince(data.scanDate) : 0
  return (
    <Pressable
      className={styles.row}
      aria-expanded={isSelected ? isOpen : undefined}
      aria-pressed={isOpen ? isSelected : undefined}
      onClick={onTap}
    >
      <span className={styles.picture}>
        {isFilled ? (
          <PartsSourcePreview mode={mode} items={data[mode].items} />
        ) : (
          <PartsSourceIcon mode={mode} />
        )}
      </span>
      <span className={styles.texts}>
        <span className={styles.title}>{t(isFilled ? titles[mode] : invitations[mode].title)}</span>
        <span className={styles.text}>
          {isFilled ? t('bricksCount', { count: data[mode].brickCount }) : t(invitations[mode].text)}
          {isFilled && days > 0 && <span className={styles.age}> {t('daysAgo', { count: days })}</span>}
        </span>
      </span>
      {isDemo && <span className={styles.demo}>{t('Demo photo')}</span>}
      {(isFilled || isSelected) && (
        <span className={styles.end}>
          {isFilled && (
            <span className={styles.choice}>
              <RadioMark chosen={isSelected} />
            </span>
          )}
          {isSelected && <Icon name="arrow-up-down" size={24} className={styles.arrows} />}
        </span>
      )}
    </Pressable>
  )
}
