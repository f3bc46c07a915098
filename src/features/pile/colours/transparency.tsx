import { Cell, Icon, openSheet, Pressable } from '../../../design-system'
import { getText, useText } from '../../../l10n'
import type { TransparencyFilter } from '../bricks/brick-filter'
import styles from './transparency.module.css'

const filterNames = { any: 'Any', opaque: 'Opaque', transparent: 'Transparent' } as const

export function TransparencyIcon({ filter }: { filter: TransparencyFilter }) {
  return <span className={styles.icon} data-filter={filter} aria-hidden />
}

/** Opens the transparency filter. Placed before the colours in `ColourBar`. */
export function TransparencyButton({ filter, onTap }: { filter: TransparencyFilter; onTap: () => void }) {
  const t = useText()
  return (
    <Pressable
      className={styles.button}
      aria-label={`${t('Transparency')}: ${t(filterNames[filter])}`}
      onClick={onTap}
    >
      <TransparencyIcon filter={filter} />
    </Pressable>
  )
}

/** Lets the user select a filter, and returns it. Filters that aren't `available` are disabled. */
export function openTransparencySheet(
  current: TransparencyFilter,
  available: readonly TransparencyFilter[],
): Promise<TransparencyFilter | undefined> {
  const t = getText()
  return openSheet<TransparencyFilter>(
    (close) => (
      <div className={styles.sheet}>
        <h2 className="regular-23">{t('Transparency')}</h2>
        <div className={styles.card}>
          {(['any', 'opaque', 'transparent'] as const).map((filter) => (
            <Cell
              key={filter}
              icon={<TransparencyIcon filter={filter} />}
              value={filter === current && <Icon name="checkmark-m" colour="var(--orange)" />}
              disabled={!available.includes(filter)}
              onClick={() => close(filter)}
            >
              {t(filterNames[filter])}
            </Cell>
          ))}
        </div>
      </div>
    ),
    { label: t('Transparency'), background: 'grey' },
  )
}
