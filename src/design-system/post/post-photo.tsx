import { useEffect, useRef, type ReactNode } from 'react'
import { Icon } from '../icon/icon'
import { AppImage } from '../image/app-image'
import { Pressable } from '../pressable/pressable'
import { MotionToken, prefersReducedMotion } from '../tokens/motion-token'
import styles from './post-photo.module.css'

/** In milliseconds: how long a tap waits for a second one. */
const doubleTapMs = 250

interface PostPhotoProps {
  imageUrl: string | null | undefined
  /** A smaller one that was seen already: it stands until the photo is there. */
  preview?: string
  /** What was built, for a screen reader. */
  name: string
  onTap: () => void
  /** Mostly a like. Without it a tap needn't wait for a second one. */
  onDoubleTap?: () => void
  /** At the photo's corner: says in a word why others don't see it. */
  mark?: ReactNode
}

/** The square photo of a post. Tapped twice, a heart pops up over it. */
export function PostPhoto({ imageUrl, preview, name, onTap, onDoubleTap, mark }: PostPhotoProps) {
  const heart = useRef<HTMLSpanElement>(null)
  const tapTimer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(tapTimer.current), [])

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
      {mark && <span className={styles.mark}>{mark}</span>}
      <span ref={heart} className={styles.heart}>
        <Icon name="liked-xxl" />
      </span>
    </Pressable>
  )
}

/** Grows from a quarter in 150 ms, stays for 250 and fades in 100. Another one starts it anew. */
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
