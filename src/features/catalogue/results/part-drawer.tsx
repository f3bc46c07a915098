import type { CatalogPart } from '../../../core/models/catalog-part'
import { AppImage, Icon, Pressable } from '../../../design-system'
import styles from './part-drawer.module.css'

interface PartDrawerProps {
  name: string
  /** Number of bricks in the drawer. */
  count?: number
  /** The first four of these parts are shown. */
  parts: readonly CatalogPart[]
  onTap: () => void
}

/** A group or category of parts, shown like a drawer of a cabinet. */
export function PartDrawer({ name, count, parts, onTap }: PartDrawerProps) {
  return (
    <Pressable className={styles.drawer} onClick={onTap}>
      <span className={styles.name}>{name}</span>
      <span className={styles.count}>
        {count}
        <Icon name="arrow-right-m" colour="var(--icon)" />
      </span>
      <span className={styles.parts}>
        {parts.slice(0, 4).map((part) => (
          <AppImage key={part.partNumber} src={part.imageUrl} alt="" width={70} height={70} />
        ))}
      </span>
    </Pressable>
  )
}
