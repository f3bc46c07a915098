import type { ReactNode } from 'react'
import type { UserCraft } from '../../../core/models/user-craft'
import { LikeButton, PinchZoom, PostPhoto } from '../../../design-system'
import type { LikeSource, Likes } from '../likes'
import { useLike } from '../use-like-and-follow'
import styles from './likeable-photo.module.css'
import { ReviewBadge } from './review-badge'

interface LikeablePhotoProps {
  post: UserCraft
  likes: Likes
  source: LikeSource
  /** URL of a smaller version that the browser has loaded already, shown until the photo has loaded. */
  preview?: string
  onTap: () => void
  /** Shown next to the like button. */
  children: ReactNode
}

/** The photo of a post with its like button, for the feed and the post's own page. */
export function LikeablePhoto({ post, likes, source, preview, onTap, children }: LikeablePhotoProps) {
  const { isLiked, count, toggle } = useLike(likes, post, source)
  const isApproved = post.reviewStatus === 'APPROVED'
  return (
    <>
      <div className={styles.photo}>
        <PinchZoom>
          <PostPhoto
            imageUrl={post.imageUrl}
            preview={preview}
            name={post.idea.name}
            badge={!isApproved && <ReviewBadge status={post.reviewStatus} />}
            onTap={onTap}
            onDoubleTap={isApproved ? () => toggle('double_tap') : undefined}
          />
        </PinchZoom>
      </div>
      <div className={styles.bar}>
        {children}
        <LikeButton
          isLiked={isLiked}
          count={count}
          isDisabled={!isApproved}
          onTap={() => toggle('like_tap')}
        />
      </div>
    </>
  )
}
