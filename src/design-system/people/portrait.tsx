import type { UserProfile } from '../../core/models/user-profile'
import { AppImage } from '../image/app-image'
import styles from './portrait.module.css'

/**
 * Returns the address of the user's own picture. Anonymous users and users without a picture get an avatar.
 */
export function portraitUrlOf({ isAnonymous, pictureUrl, avatarUrl }: UserProfile): string {
  return isAnonymous ? avatarUrl : pictureUrl || avatarUrl
}

export function Portrait({ user, size, className }: { user: UserProfile; size: number; className?: string }) {
  return (
    <AppImage
      src={portraitUrlOf(user)}
      alt=""
      width={size}
      height={size}
      fit="cover"
      className={className ? `${styles.portrait} ${className}` : styles.portrait}
    />
  )
}
