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

/** What stands above one's own profile: the advice to sign in, else the way to the leaderboard. */
export function OwnNotices({ rank, profile, onSignIn }: OwnNoticesProps) {
  const t = useText()
  const language = useLanguage()
  const navigator = useNavigator()
  const isSignInAdvised = useStateOf(profile, (state) => state.isSignInAdvised)
  const isPromoSeen = useStateOf(rank.promo, ({ isSeen }) => isSeen)
  // Where it can't be had the leaderboard is still worth a look.
  const rankNumber = useStateOf(
    rank,
    ({ status, data }) => data?.rank ?? (status === 'error' ? 0 : undefined),
  )
  // One thing at a time: what comes next waits for the next visit.
  const [isDismissed, setDismissed] = useState(false)
  const isLeaderboardOpened = useRef(false)
  useEffect(
    () => () => {
      // The card stays until the page is out of sight: nothing jumps while it slides away.
      if (isLeaderboardOpened.current) rank.promoAnswered('leaderboard')
      isLeaderboardOpened.current = false
      setDismissed(false)
    },
    [rank],
  )

  const isPromoDue = !isPromoSeen && !isDismissed
  const notice = isSignInAdvised ? 'signIn' : isPromoDue ? 'leaderboard' : null
  // What was turned down stays in the card while that shrinks.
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
                // Whoever is on the leaderboard already needn't be told how to get there.
                <span className={styles.promoTitle}>
                  <span data-shown={rankNumber === 0 || undefined}>
                    {t('SCAN BRICKS TO START YOUR COLLECTION AND JOIN THE LEADERBOARD')}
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
      {/* A small phone has no room for a card: there each is a ribbon. */}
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
