import { useEffect } from 'react'
import { useNavigator } from '../../../../core/navigation/navigator'
import { openScanner } from '../../../../core/navigation/open-scanner'
import { useStateOf } from '../../../../core/use-state-of'
import { Appear, ErrorState, FloatingFooter, Loader, PrimaryButton } from '../../../../design-system'
import { type Text, useText } from '../../../../l10n'
import { setStatusBar } from '../../../../platform/screen'
import { PocketBag, PocketVerificationBar, type ScansSummaryBloc } from '../../../pockets'
import { BrickConfetti } from './brick-confetti'
import styles from './done-page.module.css'
import type { PocketDoneBloc } from './done-route'

interface PocketDonePageProps {
  done: PocketDoneBloc
  scans: ScansSummaryBloc
}

/** Congratulates the user on a new pocket. */
export function PocketDonePage({ done, scans }: PocketDonePageProps) {
  const t = useText()
  const navigator = useNavigator()
  const pocket = useStateOf(scans, ({ ownScans }) => ownScans.find(({ id }) => id === done.scanId))
  const count = useStateOf(scans, ({ scanCount }) => scanCount)
  const status = useStateOf(scans, (state) => state.status)
  const [title, text] = praises[Math.min(count, praises.length - 1)]!
  useEffect(() => setStatusBar('#ccc4bc'), [])

  const scanMore = () => {
    done.oneMoreTapped()
    openScanner(navigator, { mode: 'multiscan', source: 'one_more_pocket' }, 'instead')
  }
  const later = () => {
    done.laterTapped()
    navigator.pop()
  }

  return (
    <div className={styles.page}>
      <BrickConfetti />
      <div className={styles.middle}>
        {pocket ? (
          <>
            <PocketBag
              photo={pocket.previewUrl || pocket.imageUrl}
              number={pocket.scanNumber}
              size="l"
              tiltDegrees={-3}
              className={styles.bag}
            />
            <p className={styles.reviewed}>
              <PocketVerificationBar done={pocket.verifiedParts} total={pocket.totalParts} />
              {t('bricksReviewedOfTotal', { done: pocket.verifiedParts, total: pocket.totalParts })}
            </p>
          </>
        ) : status === 'error' ? (
          <ErrorState onRetry={() => void scans.retry()} />
        ) : (
          status !== 'success' && <Loader />
        )}
        {(status === 'success' || count > 0) && (
          <Appear delayMs={500}>
            <h1 className={styles.title}>{t(title)}</h1>
            <p className={styles.text}>{t(text)}</p>
          </Appear>
        )}
      </div>
      <FloatingFooter background="transparent">
        <PrimaryButton tone="grey" onClick={later}>
          {t('Later')}
        </PrimaryButton>
        <PrimaryButton onClick={scanMore}>{t('Craft more')}</PrimaryButton>
      </FloatingFooter>
    </div>
  )
}

/** Title and text by number of pockets. The last entry is also shown to users with more pockets. */
const praises: readonly (readonly [title: Text, text: Text])[] = [
  ['Nice start', 'Craft your first three pockets\nto unlock more ideas'],
  ["You've crafted your first pocket", 'Nice start! Add more pockets to unlock more tailored ideas.'],
  ['Two pockets are twice the fun!', 'Nice start! Each pocket opens new building horizons'],
  ['Three in a row', 'Keep going! Three pockets is usually enough for a nice build.'],
  ["You've crafted four pockets", "Your pockets collection is taking shape. But don't stop here!"],
  ['Five-star stash', 'Check out available builds — or continue to craft!'],
]
