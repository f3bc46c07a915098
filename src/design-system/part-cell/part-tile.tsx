import { Icon } from '../icon/icon'
import { AppImage } from '../image/app-image'
import { Pressable } from '../pressable/pressable'
import styles from './part-tile.module.css'

interface PartTileProps {
  /** Read out by screen readers, but not visible. */
  name: string
  picture: string | null | undefined
  /** Pictures of the same part in other colours, if the user needs several colours. */
  otherPictures?: readonly string[]
  /** For example "×10", or "3/6" while the user collects the parts. */
  caption: string
  chosen?: boolean
  missing?: boolean
  done?: boolean
  /** Whether the user can select several parts. Selected ones get a frame instead of an orange background. */
  picking?: boolean
  onTap: () => void
}

/** Small tile of a part that the user has to find. */
export function PartTile({
  name,
  picture,
  otherPictures = [],
  caption,
  chosen,
  missing,
  done,
  picking,
  onTap,
}: PartTileProps) {
  const flags = { chosen, missing, done, picking }
  return (
    <Pressable
      className={[
        styles.tile,
        ...Object.entries(flags).map(([className, isSet]) => isSet && styles[className]),
      ]
        .filter(Boolean)
        .join(' ')}
      aria-pressed={chosen}
      aria-label={`${name}, ${caption}`}
      data-testid="stavlinPartCell"
      onClick={onTap}
    >
      <span className={styles.square}>
        {otherPictures.length ? (
          <span className={`${styles.picture} ${styles.colours}`}>
            {[picture, ...otherPictures].slice(0, 4).map((src, index) => (
              <AppImage key={index} src={src} alt="" placeholder />
            ))}
          </span>
        ) : (
          <AppImage src={picture} alt="" placeholder className={styles.picture} />
        )}
        <Icon name="badge-alert-L" size={16} className={`${styles.mark} ${styles.alert}`} />
        <Icon name="checkmark-xs" size={16} className={`${styles.mark} ${styles.check}`} />
      </span>
      <span className={styles.caption}>{caption}</span>
    </Pressable>
  )
}
