import { useCallback } from 'react'
import type { UserCraft } from '../../../core/models/user-craft'
import { useNavigator } from '../../../core/navigation/navigator'
import { AppImage, EmptyState, PagedList, Pressable } from '../../../design-system'
import { useText } from '../../../l10n'
import { ReviewBadge } from '../../community'
import type { ProfileContentBloc } from './content-bloc'
import emptyStyles from './empty-content.module.css'
import styles from './photo-grid.module.css'

/** Photos of what the user has built. Those that only the user can see have a badge. */
export function PhotoGrid({ content }: { content: ProfileContentBloc }) {
  const t = useText()
  const navigator = useNavigator()
  const renderPhoto = useCallback(
    (post: UserCraft) => (
      <Pressable
        className={styles.photo}
        aria-label={post.idea.name}
        data-testid="userProfilePhotoCell"
        onClick={() => void navigator.push('/photoDetailedScreen', { id: post.id, post })}
      >
        <AppImage src={post.imageUrl} alt="" fit="cover" placeholder className={styles.picture} />
        <span className={styles.badge}>
          <ReviewBadge status={post.reviewStatus} isIconOnly />
        </span>
      </Pressable>
    ),
    [navigator],
  )
  return (
    <div className={styles.photos}>
      <PagedList
        list={content.photos}
        columns={2}
        gap={7}
        itemHeight={184}
        empty={
          content.isOwn && (
            <EmptyState
              icon="camera-xl"
              text={t("Every time you take a photo\nof\u00a0your build, it'll be safely\nstored\u00a0here")}
              className={emptyStyles.state}
            />
          )
        }
      >
        {renderPhoto}
      </PagedList>
    </div>
  )
}
