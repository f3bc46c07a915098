import { Icon } from '../icon/icon'
import { AppImage } from '../image/app-image'
import { Pressable } from '../pressable/pressable'
import styles from './part-tile.module.css'

interface PartTileProps {
  /** The part's name, for a screen reader. */
  name: string
  picture: string | null | undefined
  /** Of the other colours in which it is needed. */
  otherPictures?: readonly string[]
  /** "×10", or "3/6" while the parts are being collected. */
  caption: string
  chosen?: boolean
  missing?: boolean
  done?: boolean
  /** The user picks several: a chosen one is framed instead of filled. */
  picking?: boolean
  onTap: () => void
}

/** A part to find, as small as a thumb. */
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
