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
import { NoPockets, NoSets } from './empty-way'
import { PocketsPromo } from './pockets-promo'
import { QuickPlay } from './quick-play'
import { PocketsStack, SetsStack } from './stack-page'
import { WaysCarousel } from './ways-carousel'
import type { WorkshopBloc } from './workshop-bloc'
import styles from './workshop-page.module.css'
import { WorkshopSourceHint, WorkshopTips } from './workshop-tips'

export interface WorkshopPageProps {
  workshop: WorkshopBloc
  userParts: UserPartsDataBloc
}

/** The home tab: three ways to build, what the user has for each, and how to get more. */
export function WorkshopPage(props: WorkshopPageProps) {
  const t = useText()
  const { workshop, userParts } = props
  const { way, showsPromo } = useStateOf(workshop)
  useEffect(() => setStatusBar(showsPromo ? '#292726' : '#ccc4bc'), [showsPromo])

  return (
    <div className={styles.workshop} data-dark={showsPromo || undefined} data-testid="pmHomeScreen">
      <h1 className={styles.title}>{t('Workshop')}</h1>
      <div className={styles.ways}>
        <Tabs
          look="pill"
          label={t('Workshop')}
          tabs={scanModes.map((name) => ({ name, title: t(sourceTitles[name]) }))}
          chosen={way}
          onChoose={(chosen) => {
            soundFeedback.playHapticFeedback('lightImpact')
            userParts.workshopModeChanged(chosen)
          }}
        />
      </div>
      <WaysCarousel
        way={way}
        onSwipe={(swiped) => userParts.workshopModeChanged(swiped)}
        pages={{
          single: <WayPage {...props} way="single" />,
          collection: <WayPage {...props} way="collection" />,
          multiscan: <WayPage {...props} way="multiscan" />,
        }}
        strips={{
          single: null,
          collection: <PartsCounter {...props} way="collection" />,
          multiscan: <PartsCounter {...props} way="multiscan" />,
        }}
      />
    </div>
  )
}

interface WayProps extends WorkshopPageProps {
  way: ScanMode
}

function WayPage({ way, ...props }: WayProps) {
  const { workshop, userParts } = props
  const isShown = useStateOf(workshop, (state) => state.way === way)
  const { status, isKnown, multiscanTutorialShown } = useStateOf(userParts)
  // Pockets stay in reach when there is nothing to build with in them, such as those that are being handed over.
  const isFilled = useStateOf(userParts, ({ data }) => data[way].itemCount > 0)
  // Said once, not on every page.
  const hasFailed = status === 'error' && isShown
  const retry = () => void userParts.load()

  // Nothing may have become something since: only an answer says that there is nothing.
  if (!isFilled && (!isKnown || status === 'error'))
    return <div className={styles.waiting}>{hasFailed ? <ErrorState onRetry={retry} /> : <Loader />}</div>
  if (!isFilled) {
    if (way === 'single') return <QuickPlay {...props} />
    if (way === 'collection') return <NoSets {...props} />
    return multiscanTutorialShown ? <NoPockets {...props} /> : <PocketsPromo {...props} />
  }
  return (
    <>
      <WorkshopSourceHint {...props} way={way} />
      {hasFailed && (
        <div className={styles.failed}>
          <ErrorState compact onRetry={retry} />
        </div>
      )}
      {way === 'single' && <QuickPlay {...props} />}
      {way === 'collection' && <SetsStack {...props} />}
      {way === 'multiscan' && <PocketsStack {...props} />}
      <WorkshopTips {...props} way={way} />
    </>
  )
}

/** How many bricks the sets or pockets hold; leads to all of them. */
function PartsCounter({ workshop, userParts, way }: WayProps) {
  const t = useText()
  const navigator = useNavigator()
  const count = useStateOf(userParts, ({ data }) => data[way].brickCount)
  if (count === 0) return null
  return way === 'collection' ? (
    <CounterStrip
      count={count}
      label={t('bricksInSetsCaption', { count })}
      onTap={() => {
        workshop.tapped('sets_parts_collection_tapped')
        void navigator.push('collection_bricks', {})
      }}
    />
  ) : (
    <CounterStrip
      count={count}
      label={t('bricksInPocketsCaption', { count })}
      onTap={() => {
        workshop.tapped('pocket_parts_collection_tapped')
        void navigator.push('/workshopParts', {})
      }}
    />
  )
}
