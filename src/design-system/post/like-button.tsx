import { useRef } from 'react'
import { useText } from '../../l10n'
import { Icon } from '../icon/icon'
import { Pressable } from '../pressable/pressable'
import { MotionToken, prefersReducedMotion } from '../tokens/motion-token'
import styles from './like-button.module.css'

interface LikeButtonProps {
  isLiked: boolean
  /** Hidden at 0. */
  count: number
  onTap: () => void
  /** Whether the post can't be liked because other users don't see it. */
  isDisabled?: boolean
}

/** Heart with the number of likes. Only liking is animated, not taking a like back. */
export function LikeButton({ isLiked, count, onTap, isDisabled }: LikeButtonProps) {
  const t = useText()
  const heart = useRef<HTMLSpanElement>(null)
  const handleTap = () => {
    if (!isLiked && !prefersReducedMotion())
      heart.current?.animate(
        [{ scale: 1 }, { scale: 0.8, offset: 0.3 }, { scale: 1.15, offset: 0.65 }, { scale: 1 }],
        MotionToken.medium,
      )
    onTap()
  }

  return (
    <Pressable
      className={styles.like}
      aria-label={count > 0 ? `${t('Like')}: ${count}` : t('Like')}
      aria-pressed={isLiked}
      disabled={isDisabled}
      onClick={handleTap}
    >
      <span ref={heart} className={styles.heart}>
        <Icon name={isLiked ? 'liked-m' : 'like-m'} />
      </span>
      {count > 0 && count}
    </Pressable>
  )
}
