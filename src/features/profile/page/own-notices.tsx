import { useEffect, useRef, useState } from 'react'
import { useNavigator } from '../../../core/navigation/navigator'
import { useStateOf } from '../../../core/use-state-of'
import { Mascot, MessageCard, PrimaryButton } from '../../../design-system'
import { useLanguage, useText } from '../../../l10n'
import type { UserProfileBloc } from '../profile-bloc'
import styles from './own-notices.module.css'
import type { RankBloc } from './rank-bloc'
import { RankRibbon, Ribbon } from './rank-ribbon'

interface OwnNoticesProps {
  rank: RankBloc
  profile: UserProfileBloc
  onSignIn: () => Promise<unknown>
}

/**
 * Notices above the user's own profile: the advice to sign in, or else a card or ribbon that leads to the
 * leaderboard.
 */
export function OwnNotices({ rank, profile, onSignIn }: OwnNoticesProps) {
  const t = useText()
  const language = useLanguage()
  const navigator = useNavigator()
  const isSignInAdvised = useStateOf(profile, (state) => state.isSignInAdvised)
  const isPromoSeen = useStateOf(rank.promo, ({ isSeen }) => isSeen)
  // 0 if the user has no rank or the rank can't be loaded; undefined while loading.
  const rankNumber = useStateOf(
    rank,
    ({ status, data }) => data?.rank ?? (status === 'error' ? 0 : undefined),
  )
  const hasPockets = useStateOf(rank.userParts, ({ data }) => data.multiscan.itemCount > 0)
  // Only one notice per visit: after it is dismissed, the next appears when the page is opened again.
  const [isDismissed, setDismissed] = useState(false)
  const isLeaderboardOpened = useRef(false)
  useEffect(
    () => () => {
      // React runs this clean-up when the page is hidden. Only then is the card marked as seen: otherwise it
      // would collapse during the transition to the leaderboard.
      if (isLeaderboardOpened.current) rank.promoAnswered('leaderboard')
      isLeaderboardOpened.current = false
      setDismissed(false)
    },
    [rank],
  )

  const isPromoDue = !isPromoSeen && !isDismissed
  const notice = isSignInAdvised ? 'signIn' : isPromoDue ? 'leaderboard' : null
  // A dismissed notice stays rendered while the card collapses.
  const [renderedNotice, setRenderedNotice] = useState(notice)
  if (notice && renderedNotice !== notice) setRenderedNotice(notice)

  const signIn = async () => {
    await onSignIn()
    dismissAdvice()
  }
  const dismissAdvice = () => {
    setDismissed(true)
    profile.dismissSignInAdvice()
  }
  const openLeaderboard = () => {
    if (isPromoSeen) rank.ribbonTapped()
    else isLeaderboardOpened.current = true
    void navigator.push('/leaderboard', {})
  }

  return (
    <>
      <div className={styles.collapsible} data-shown={!!notice || undefined} inert={!notice}>
        <div className={styles.content}>
          {renderedNotice === 'signIn' ? (
            <MessageCard
              picture={<Mascot size={44} idleClip="blink" />}
              title={t('Sign in to save your account')}
              text={t('So far only this device opens your account. Sign in to keep access to it later.')}
            >
              <PrimaryButton size="s" onClick={() => void signIn()}>
                {t('Sign in')}
              </PrimaryButton>
              <PrimaryButton size="s" tone="ink" onClick={dismissAdvice}>
                {t('Not now')}
              </PrimaryButton>
            </MessageCard>
          ) : (
            <MessageCard
              picture={<Mascot size={44} idleClip="blink" />}
              title={
                // The card shows the user's rank or, if they have no pockets yet, how to get one.
                <span className={styles.promoTitle}>
                  <span data-shown={rankNumber === 0 || undefined}>
                    {t(
                      hasPockets
                        ? 'Leaderboard'
                        : 'SCAN BRICKS TO START YOUR COLLECTION AND JOIN THE LEADERBOARD',
                    )}
                  </span>
                  <span data-shown={!!rankNumber || undefined}>
                    {t('Your Collector Rank')} #{rankNumber?.toLocaleString(language)}
                  </span>
                </span>
              }
            >
              <PrimaryButton size="s" tone="white" onClick={openLeaderboard}>
                {t('Leaderboard')}
              </PrimaryButton>
              <PrimaryButton size="s" tone="ink" onClick={() => rank.promoAnswered('later')}>
                {t('Later')}
              </PrimaryButton>
            </MessageCard>
          )}
        </div>
      </div>
      {/* Small phones have no room for the card, so they show a ribbon for each notice. */}
      {isSignInAdvised && (
        <div className={styles.onSmall}>
          <Ribbon text={t('Sign in to save your account')} trailing=">" onTap={() => void signIn()} />
        </div>
      )}
      <div className={`${isPromoSeen ? '' : styles.onSmall} ${isSignInAdvised ? styles.onLarge : ''}`}>
        <RankRibbon rank={rankNumber} onTap={openLeaderboard} />
      </div>
    </>
  )
}
