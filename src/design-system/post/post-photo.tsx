import { useEffect, useRef, type ReactNode } from 'react'
import { Icon } from '../icon/icon'
import { AppImage } from '../image/app-image'
import { Pressable } from '../pressable/pressable'
import { MotionToken, prefersReducedMotion } from '../tokens/motion-token'
import styles from './post-photo.module.css'

/** Maximum time between the two taps of a double tap. */
const doubleTapMs = 250

interface PostPhotoProps {
  imageUrl: string | null | undefined
  /** Address of a smaller version that is already cached. Shown until the photo has loaded. */
  preview?: string
  /** Accessible name. */
  name: string
  onTap: () => void
  /** Usually likes the post. Without this handler, `onTap` is called without waiting for a second tap. */
  onDoubleTap?: () => void
  /** Label in the corner of the photo that explains why other users don't see the post. */
  badge?: ReactNode
}

/** Square photo of a post. A double tap briefly shows a heart on the photo. */
export function PostPhoto({ imageUrl, preview, name, onTap, onDoubleTap, badge }: PostPhotoProps) {
  const heart = useRef<HTMLSpanElement>(null)
  const tapTimer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(
    () => () => {
      clearTimeout(tapTimer.current)
      tapTimer.current = undefined
    },
    [],
  )

  const handleTap = () => {
    if (!onDoubleTap) return onTap()
    if (tapTimer.current) {
      clearTimeout(tapTimer.current)
      tapTimer.current = undefined
      popUp(heart.current)
      onDoubleTap()
    } else
      tapTimer.current = setTimeout(() => {
        tapTimer.current = undefined
        onTap()
      }, doubleTapMs)
  }

  return (
    <Pressable
      className={styles.photo}
      style={preview ? { backgroundImage: `url(${JSON.stringify(preview)})` } : undefined}
      aria-label={name}
      onClick={handleTap}
    >
      <AppImage src={imageUrl} alt="" fit="cover" placeholder={!preview} className={styles.picture} />
      {badge && <span className={styles.badge}>{badge}</span>}
      <span ref={heart} className={styles.heart}>
        <Icon name="liked-xxl" />
      </span>
    </Pressable>
  )
}

/** Shows the heart for half a second. A repeated double tap restarts the animation. */
function popUp(heart: HTMLElement | null): void {
  for (const animation of heart?.getAnimations() ?? []) animation.cancel()
  const { easing } = MotionToken.quick
  const startScale = prefersReducedMotion() ? 1 : 0.25
  heart?.animate(
    [
      { opacity: 0, scale: startScale, easing },
      { opacity: 1, scale: 1, offset: 0.3 },
      { opacity: 1, scale: 1, offset: 0.8, easing },
      { opacity: 0, scale: 1 },
    ],
    500,
  )
}
