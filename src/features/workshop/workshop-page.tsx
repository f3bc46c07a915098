import { useEffect } from 'react'
import { type ScanMode, scanModes } from '../../core/models/scan-mode'
import { useNavigator } from '../../core/navigation/navigator'
import { useStateOf } from '../../core/use-state-of'
import { ErrorState, Loader, Tabs } from '../../design-system'
import { useText } from '../../l10n'
import { setStatusBar } from '../../platform/screen'
import { soundFeedback } from '../../platform/sound-feedback'
import { sourceTitles, type UserPartsDataBloc } from '../parts-source'
import { CounterStrip } from './counter-strip'
import { NoPockets, NoSets } from './empty-mode-page'
import { PocketsPromo } from './pockets-promo'
import { QuickPlay } from './quick-play'
import { PocketsStack, SetsStack } from './stack-page'
import { ModeCarousel } from './mode-carousel'
import type { WorkshopBloc } from './workshop-bloc'
import styles from './workshop-page.module.css'
import { WorkshopSourceHint, WorkshopTips } from './workshop-tips'

export interface WorkshopPageProps {
  workshop: WorkshopBloc
  userParts: UserPartsDataBloc
}

/** The home tab, with a page for each way to build: from one scan, from sets, and from pockets. */
export function WorkshopPage(props: WorkshopPageProps) {
  const t = useText()
  const { workshop, userParts } = props
  const { mode, showsPromo } = useStateOf(workshop)
  useEffect(() => setStatusBar(showsPromo ? '#292726' : '#ccc4bc'), [showsPromo])

  return (
    <div className={styles.workshop} data-dark={showsPromo || undefined} data-testid="pmHomeScreen">
      <h1 className={styles.title}>{t('Workshop')}</h1>
      <div className={styles.modes}>
        <Tabs
          variant="pill"
          label={t('Workshop')}
          tabs={scanModes.map((name) => ({ name, title: t(sourceTitles[name]) }))}
          chosen={mode}
          onChoose={(chosen) => {
            soundFeedback.playHapticFeedback('lightImpact')
            userParts.workshopModeChanged(chosen)
          }}
        />
      </div>
      <ModeCarousel
        activeMode={mode}
        onSwipe={(swiped) => userParts.workshopModeChanged(swiped)}
        pages={{
          single: <ModePage {...props} mode="single" />,
          collection: <ModePage {...props} mode="collection" />,
          multiscan: <ModePage {...props} mode="multiscan" />,
        }}
        strips={{
          single: null,
          collection: <PartsCounter {...props} mode="collection" />,
          multiscan: <PartsCounter {...props} mode="multiscan" />,
        }}
      />
    </div>
  )
}

interface ModePageProps extends WorkshopPageProps {
  mode: ScanMode
}

function ModePage({ mode, ...props }: ModePageProps) {
  const { workshop, userParts } = props
  const isShown = useStateOf(workshop, (state) => state.mode === mode)
  const { status, isLoaded, multiscanTutorialShown } = useStateOf(userParts)
  // Pockets must stay accessible even if `brickCount` is 0, for example while they are being transferred to
  // another user.
  const hasItems = useStateOf(userParts, ({ data }) => data[mode].itemCount > 0)
  // All three pages are rendered, but only the visible one shows the error.
  const hasFailed = status === 'error' && isShown
  const retry = () => void userParts.load()

  // The page for an empty mode appears only after the server has responded. Until then, the app can't know
  // whether the user has bricks.
  if (!hasItems && (!isLoaded || status === 'error'))
    return <div className={styles.pending}>{hasFailed ? <ErrorState onRetry={retry} /> : <Loader />}</div>
  if (!hasItems) {
    if (mode === 'single') return <QuickPlay {...props} />
    if (mode === 'collection') return <NoSets {...props} />
    return multiscanTutorialShown ? <NoPockets {...props} /> : <PocketsPromo {...props} />
  }
  return (
    <>
      <WorkshopSourceHint {...props} mode={mode} />
      {hasFailed && (
        <div className={styles.failed}>
          <ErrorState compact onRetry={retry} />
        </div>
      )}
      {mode === 'single' && <QuickPlay {...props} />}
      {mode === 'collection' && <SetsStack {...props} />}
      {mode === 'multiscan' && <PocketsStack {...props} />}
      <WorkshopTips {...props} mode={mode} />
    </>
  )
}

/** Shows the number of bricks in all sets or pockets. A tap opens the list of these bricks. */
function PartsCounter({ workshop, userParts, mode }: ModePageProps) {
  const t = useText()
  const navigator = useNavigator()
  const count = useStateOf(userParts, ({ data }) => data[mode].brickCount)
  if (count === 0) return null
  return mode === 'collection' ? (
    <CounterStrip
      count={count}
      label={t('bricksInSetsCaption', { count })}
      onTap={() => {
        workshop.collectionTapped('sets_parts_collection_tapped')
        void navigator.push('collection_bricks', {})
      }}
    />
  ) : (
    <CounterStrip
      count={count}
      label={t('bricksInPocketsCaption', { count })}
      onTap={() => {
        workshop.collectionTapped('pocket_parts_collection_tapped')
        void navigator.push('/workshopParts', {})
      }}
    />
  )
}
