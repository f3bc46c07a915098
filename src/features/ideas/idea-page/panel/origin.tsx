import type { IdeaSummary, IdeaSet } from '../../../../core/models/idea'
import type { UserProfile } from '../../../../core/models/user-profile'
import { useNavigator } from '../../../../core/navigation/navigator'
import { useStateOf } from '../../../../core/use-state-of'
import { FollowButton, Icon, Portrait, Pressable, tryWithToast } from '../../../../design-system'
import { useText } from '../../../../l10n'
import { type Follows, useFollow } from '../../../community'
import type { IdeaPageBloc } from '../idea-page-bloc'
import styles from './origin.module.css'
import { SetCountStepper } from './set-count-stepper'

interface OriginProps {
  page: IdeaPageBloc
  follows: Follows
  idea: IdeaSummary
}

/** Shows who has designed the idea, or which set it belongs to. */
export function Origin({ page, follows, idea: { author, set, parent } }: OriginProps) {
  const t = useText()
  if (author) return <Designer designer={author} follows={follows} />
  if (set) return <SetWithCount page={page} set={set} />
  if (!parent) return null
  return (
    <div className={styles.origin}>
      <MakerMark />
      <span className={styles.words}>
        <span className={styles.faint}>{t('Set')}</span> {parent.name}
      </span>
    </div>
  )
}

function Designer({ designer, follows }: { designer: UserProfile; follows: Follows }) {
  const t = useText()
  const navigator = useNavigator()
  const { isFollowing, toggle } = useFollow(follows, designer, 'idea')
  return (
    <div className={styles.origin}>
      <Pressable
        className={styles.designer}
        onClick={() =>
          void navigator.push('/userProfileScreen', { source: 'idea', userId: designer.id, user: designer })
        }
      >
        <Portrait user={designer} size={34} />
        <span className={styles.words}>
          <span className={styles.faint}>{t('by')}</span> @{designer.username}
        </span>
      </Pressable>
      {!designer.isCurrentUser && (
        <FollowButton isFollowing={isFollowing} userName={designer.username} onToggle={toggle} />
      )}
    </div>
  )
}

function SetWithCount({ page, set: { number, userCount } }: { page: IdeaPageBloc; set: IdeaSet }) {
  const t = useText()
  const isStale = useStateOf(page, (state) => state.isStale)
  const change = async (count: number) => {
    if (count > userCount) page.analytics.purchasedTapped(userCount)
    await tryWithToast(page.setCountChanged(count))
  }
  return (
    <div className={styles.origin}>
      <MakerMark />
      <span className={styles.words}>
        {userCount ? (
          <>
            #{number}
            <span className={styles.faint}>{t(': in my sets')}</span>
          </>
        ) : (
          <>
            <span className={styles.faint}>{t('Set')}</span> #{number}
          </>
        )}
      </span>
      {!isStale && <SetCountStepper count={userCount} onChange={(count) => void change(count)} />}
    </div>
  )
}

function MakerMark() {
  return (
    <span className={styles.maker}>
      <Icon name="maker" />
    </span>
  )
}
