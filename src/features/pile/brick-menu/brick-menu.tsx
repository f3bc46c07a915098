import type { CSSProperties } from 'react'
import { isUnknown } from '../../../core/models/part-shape'
import type { Brick } from '../../../core/models/brick'
import { AppImage, Cell, Icon, openSheet, PhotoCrop } from '../../../design-system'
import { catalogueName, getText, useText } from '../../../l10n'
import { partTitle } from '../../catalogue'
import type { ColorSchemeEntry } from '../../pockets'
import { accessibleNameOf } from '../accessible-name'
import styles from './brick-menu.module.css'

type BrickAction = 'shape' | 'colour' | 'remove'

/** Opens a menu with the possible changes to a brick. */
export function openBrickMenu(
  photo: string,
  brick: Brick,
  scheme: readonly ColorSchemeEntry[],
): Promise<BrickAction | undefined> {
  const t = getText()
  const colour = scheme.find(({ name }) => name === brick.colorName)?.color
  return openSheet<BrickAction>(
    (close) => (
      <div className={styles.menu}>
        <BrickCard photo={photo} brick={brick} colour={colour} />
        <div className={styles.actions}>
          <Cell icon="edit-m" hasArrow onClick={() => close('shape')}>
            {t('Change shape')}
          </Cell>
          <Cell
            icon={<i className={styles.dot} style={{ background: colour }} />}
            hasArrow
            onClick={() => close('colour')}
          >
            {t('Change color')}
          </Cell>
          <Cell icon={brick.isAvailable ? 'delete-m' : 'return-m'} onClick={() => close('remove')}>
            {brick.isAvailable ? t('Mark as removed') : t('Keep')}
          </Cell>
        </div>
      </div>
    ),
    { label: accessibleNameOf(brick, t), background: 'grey' },
  )
}

/** Shows a brick in the photo beside the catalogue picture of its shape. */
function BrickCard({ photo, brick, colour }: { photo: string; brick: Brick; colour?: string }) {
  const t = useText()
  return (
    <div className={styles.part}>
      <span className={styles.pair}>
        <PhotoCrop photo={photo} crop={brick.crop} className={styles.crop} />
        {isUnknown(brick) ? (
          <span className={styles.picture}>
            <Icon name="question-m" colour="var(--ink-muted)" />
          </span>
        ) : (
          <AppImage src={brick.partImage} alt="" className={styles.picture} />
        )}
      </span>
      <span className={styles.texts}>
        {!isUnknown(brick) && <span className={styles.number}>{brick.partNum}</span>}
        <span className={styles.name}>{partTitle(brick, t)}</span>
        <span className={styles.colour} style={{ '--background': colour } as CSSProperties}>
          {catalogueName(t, brick.colorName)}
        </span>
      </span>
    </div>
  )
}
