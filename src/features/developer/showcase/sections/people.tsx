import { useState } from 'react'
import type { UserProfile } from '../../../../core/models/user-profile'
import { Flag, LikeButton, PostPhoto, showToast, UserRow } from '../../../../design-system'
import { useText } from '../../../../l10n'
import type { Section } from '../section'
import styles from '../showcase.module.css'

const mira: UserProfile = {
  id: 'mira',
  username: 'mira.builds',
  countryCode: 'PT',
  isCurrentUser: false,
  isDefaultUser: false,
  isAnonymous: false,
  isBlocked: false,
  isFollowing: false,
  isFollower: false,
  pictureUrl: '/pictures/ideas/duck.webp',
  avatarUrl: '',
}

/** Users and their posts. */
export const people: Section = {
  title: 'People and posts',
  view: function People() {
    const t = useText()
    const [isFollowing, setIsFollowing] = useState(false)
    const [isLiked, setIsLiked] = useState(false)
    const row = { onTap: () => showToast(mira.username), onFollow: () => setIsFollowing(!isFollowing) }
    return (
      <div className={styles.stack}>
        <UserRow user={mira} isFollowing={isFollowing} text={t('scansCount', { count: 12 })} {...row} />
        <UserRow user={mira} isFollowing={!isFollowing} isSmall {...row} />
        <UserRow user={{ ...mira, isCurrentUser: true }} isFollowing={false} {...row} />
        <div className={styles.row}>
          {['PT', 'DE', 'CN', ''].map((code) => (
            <Flag key={code} code={code} size={23} />
          ))}
        </div>
        <PostPhoto
          imageUrl="/pictures/ideas/house.webp"
          name={t('Photos')}
          onTap={() => showToast(t('Photos'))}
          onDoubleTap={() => setIsLiked(true)}
        />
        <div className={styles.row}>
          <LikeButton isLiked={isLiked} count={isLiked ? 13 : 12} onTap={() => setIsLiked(!isLiked)} />
          <LikeButton isLiked={false} count={0} onTap={() => undefined} isDisabled />
        </div>
      </div>
    )
  },
}
