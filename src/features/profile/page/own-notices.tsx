import { useNavigator } from '../../../core/navigation/navigator'
import { useStateOf } from '../../../core/use-state-of'
import { Mascot, MessageCard } from '../../../design-system'
import { useText } from '../../../l10n'
import type { UserProfileBloc } from '../profile-bloc'
import { LeaderboardPromo } from './leaderboard-promo'
import styles from './own-notices.module.css'
import type { RankBloc } from './rank-bloc'
import { RankRibbon } from './rank-ribbon'

interface OwnNoticesProps {
  rank: RankBloc
  profile: UserProfileBloc
  onSignIn: () => Promise<unknown>
}

/** What stands above one's own profile: the advice to sign in, and the way to the leaderboard. */
export function OwnNotices({ rank, profile, onSignIn }: OwnNoticesProps) {
  const t = useText()
  const navigator = useNavigator()
  const isSignInAdvised = useStateOf(profile, ({ isSignInAdvised }) => isSignInAdvised)
  const isPromoSeen = useStateOf(rank.promo, ({ isSeen }) => isSeen)
  const place = useStateOf(rank, ({ data }) => data?.rank ?? 0)
  const openLeaderboard = () => void navigator.push('/leaderboard', {})
  return (
    <>
      {/* It stays in the page while its room shrinks. */}
      <div className={styles.advice} data-shown={isSignInAdvised || undefined} inert={!isSignInAdvised}>
        <div className={styles.room}>
          <MessageCard
            title={t('Sign in to save your account')}
            text={t('Your data is stored on this device. Sign in to keep access to your account later.')}
            picture={<Mascot size={36} />}
            action={t('Sign in')}
            onAction={() => void onSignIn().then(() => profile.adviceAnswered())}
            refusal={t('Not now')}
            onRefusal={() => profile.adviceAnswered()}
          />
        </div>
      </div>
      {isPromoSeen ? (
        <RankRibbon
          rank={place}
          onTap={() => {
            rank.ribbonTapped()
            openLeaderboard()
          }}
        />
      ) : (
        <LeaderboardPromo
          onOpen={() => {
            rank.promoAnswered('leaderboard')
            openLeaderboard()
          }}
          onLater={() => rank.promoAnswered('later')}
        />
      )}
    </>
  )
}
