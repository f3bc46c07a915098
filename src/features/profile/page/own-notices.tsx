import { useEffect, useRef, useState } from 'react'
import { isEqual } from '../../../core/is-equal'
import { useNavigator } from '../../../core/navigation/navigator'
import { useStateOf } from '../../../core/use-state-of'
import { Mascot, MessageCard, PrimaryButton } from '../../../design-system'
import { useLanguage, useText } from '../../../l10n'
import type { UserProfileBloc } from '../profile-bloc'
import styles from './own-notices.module.css'
import type { RankBloc } from './rank-bloc'
import { RankRibbon } from './rank-ribbon'

interface OwnNoticesProps {
  rank: RankBloc
  profile: UserProfileBloc
  onSignIn: () => Promise<unknown>
}

/** What stands above one's own profile: the advice to sign in and the way to the leaderboard, in one card. */
export function OwnNotices({ rank, profile, onSignIn }: OwnNoticesProps) {
  const t = useText()
  const language = useLanguage()
  const navigator = useNavigator()
  const isSignInAdvised = useStateOf(profile, (state) => state.isSignInAdvised)
  const isPromoSeen = useStateOf(rank.promo, ({ isSeen }) => isSeen)
  const place = useStateOf(rank, ({ data }) => data?.rank ?? 0)
  const openLeaderboard = () => void navigator.push('/leaderboard', {})
  // The card stays until the page is out of sight: nothing jumps while it slides away.
  const isFollowed = useRef(false)
  useEffect(
    () => () => {
      if (isFollowed.current) rank.promoAnswered('leaderboard')
      isFollowed.current = false
    },
    [rank],
  )

  const due = { signIn: isSignInAdvised, leaderboard: !isPromoSeen }
  const isShown = due.signIn || due.leaderboard
  // What was turned down stays in the card while that shrinks.
  const [shown, setShown] = useState(due)
  if (isShown && !isEqual(shown, due)) setShown(due)
  const isBoth = shown.signIn && shown.leaderboard
  // Whoever is on the leaderboard already needn't be told how to get there.
  const invitation =
    place > 0
      ? `${t('Your Collector Rank')} #${place.toLocaleString(language)}`
      : t('SCAN BRICKS TO START YOUR COLLECTION AND JOIN THE LEADERBOARD')
  const refuse = () => {
    if (due.signIn) profile.adviceAnswered()
    if (due.leaderboard) rank.promoAnswered('later')
  }

  return (
    <>
      <div className={styles.place} data-shown={isShown || undefined} inert={!isShown}>
        <div className={styles.room}>
          <MessageCard
            picture={<Mascot size={44} habit="blink" />}
            title={
              shown.signIn ? (
                t('Sign in to save your account')
              ) : (
                <span className={styles.invitation}>{invitation}</span>
              )
            }
            text={
              isBoth ? (
                <span className={styles.aside}>{invitation}</span>
              ) : (
                shown.signIn &&
                t('Your data is stored on this device. Sign in to keep access to your account later.')
              )
            }
            onClose={isBoth ? refuse : undefined}
          >
            {shown.signIn && (
              <PrimaryButton size="s" onClick={() => void onSignIn().then(() => profile.adviceAnswered())}>
                {t('Sign in')}
              </PrimaryButton>
            )}
            {shown.leaderboard && (
              <PrimaryButton
                size="s"
                tone="white"
                onClick={() => {
                  isFollowed.current = true
                  openLeaderboard()
                }}
              >
                {t('Leaderboard')}
              </PrimaryButton>
            )}
            {!isBoth && (
              <PrimaryButton size="s" tone="ink" onClick={refuse}>
                {shown.signIn ? t('Not now') : t('Later')}
              </PrimaryButton>
            )}
          </MessageCard>
        </div>
      </div>
      {isPromoSeen && (
        <RankRibbon
          rank={place}
          onTap={() => {
            rank.ribbonTapped()
            openLeaderboard()
          }}
        />
      )}
    </>
  )
}
