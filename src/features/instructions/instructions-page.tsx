import { useEffect, useEffectEvent } from 'react'
import { useNavigator } from '../../core/navigation/navigator'
import { backHandlers } from '../../core/navigation/back-handlers'
import { useBackHandler } from '../../core/navigation/use-back-handler'
import { useStateOf } from '../../core/use-state-of'
import { BrickBurst, ErrorState, GoneState, Loader } from '../../design-system'
import { useText } from '../../l10n'
import { keepAwake, setStatusBar } from '../../platform/screen'
import type { UserPartsDataBloc } from '../parts-source'
import type { OwnPhotoBloc } from '../photo'
import { type InstructionsBloc, type InstructionsState, isAtEnd, isNearlyBuilt } from './instructions-bloc'
import styles from './instructions-page.module.css'
import { isPickedManually } from './page-parts'
import { BottomPanel } from './panels/bottom-panel'
import { InstructionsTopBar } from './panels/instructions-top-bar'
import { PhotoBanner, PhotoButton } from './panels/photo-prompt'
import type { PocketPicker } from './parts/pocket-picker'
import { useBuildPhoto } from './use-build-photo'
import { InstructionPagePager } from './views/instruction-page-pager'
import { InstructionPagesGrid } from './views/instruction-pages-grid'
import { ScanMapPager } from './views/scan-map-pager'

const views = {
  instructionList: InstructionPagePager,
  instructionGrid: InstructionPagesGrid,
  singleScanMap: ScanMapPager,
}

interface InstructionsPageProps {
  instructions: InstructionsBloc
  /** Photo that the user has taken of the finished build. */
  ownPhoto: OwnPhotoBloc
  userParts: UserPartsDataBloc
  pocketPicker: PocketPicker
}

export function InstructionsPage({ instructions, ownPhoto, userParts, pocketPicker }: InstructionsPageProps) {
  const t = useText()
  const navigator = useNavigator()
  const status = useStateOf(instructions, (state) => state.status)
  const viewMode = useStateOf(instructions, (state) => state.viewMode)
  const isChromeHidden = useStateOf(instructions, (state) => state.isChromeHidden)
  const hasParts = useStateOf(instructions, hasPartsStrip)
  const hasIdea = useStateOf(instructions, ({ idea }) => idea !== null)
  const isFromPile = useStateOf(instructions, ({ partsSource }) => partsSource === 'single')
  // The demo scan doesn't show the user's own bricks, so there is no build to take a photo of.
  const isDemo = useStateOf(userParts, ({ data }) => data.isDemo) && isFromPile
  const isPhotoOffered = useStateOf(instructions, isNearlyBuilt) && !isDemo
  const photo = useBuildPhoto(instructions, ownPhoto)
  const isFinished = useStateOf(instructions, (state) => state.isFinished)
  const isPhotoNextStep = useStateOf(instructions, isAtEnd) && isPhotoOffered && !photo.imageUrl
  const View = views[viewMode]

  const close = () => {
    const { state } = instructions
    if (state.viewMode !== 'instructionList') return instructions.instructionsViewModeSet('instructionList')
    if (state.status !== 'success') return navigator.pop()
    instructions.analytics.closeTapped(state)
    navigator.pop(state.currentPageIndex)
  }

  useEffect(() => keepAwake(), [])
  const barColour = isPhotoNextStep ? '#ff5700' : isPhotoOffered ? '#000' : '#ccc4bc'
  useEffect(() => setStatusBar(barColour), [barColour])
  useBackHandler(viewMode !== 'instructionList' && viewMode, () =>
    instructions.instructionsViewModeSet('instructionList'),
  )
  useArrowKeys((step) => instructions.instructionPageSelected(instructions.state.currentPageIndex + step))

  return (
    <div
      className={styles.builder}
      data-testid="instructionsScreen"
      data-chrome-hidden={isChromeHidden || undefined}
      data-parts={hasParts || undefined}
      data-photo-offered={isPhotoOffered || undefined}
    >
      {status === 'success' ? (
        <View key={viewMode} instructions={instructions} />
      ) : (
        <div className={styles.pending}>
          {status === 'error' && <ErrorState onRetry={() => void instructions.instructionPagesRequested()} />}
          {status === 'gone' && <GoneState text={t('This idea is no longer here')} />}
          {(status === 'initial' || status === 'loading') && <Loader />}
        </div>
      )}
      {isFinished && (
        <div className={styles.finale}>
          <span>
            <BrickBurst />
          </span>
        </div>
      )}
      {status === 'success' && <BottomPanel instructions={instructions} pocketPicker={pocketPicker} />}
      <div className={styles.top}>
        <PhotoBanner isShown={isPhotoOffered} isNextStep={isPhotoNextStep} photo={photo} />
        <InstructionsTopBar instructions={instructions} onClose={close}>
          {!isDemo && hasIdea && <PhotoButton photo={photo} />}
        </InstructionsTopBar>
      </div>
    </div>
  )
}

/**
 * Whether the parts strip is shown. All pages have it or none, so that the arrow buttons stay in place when
 * the page is turned.
 */
function hasPartsStrip(state: InstructionsState): boolean {
  return state.pages.some(({ parts }) => parts.length > 0) || isPickedManually(state)
}

/** Lets the arrow keys turn the page, unless something such as a sheet covers it. */
function useArrowKeys(turnPage: (step: number) => void): void {
  const onTurn = useEffectEvent(turnPage)
  useEffect(() => {
    const handleKeyDown = ({ key }: KeyboardEvent) => {
      if (backHandlers.overlayCount) return
      if (key === 'ArrowRight') onTurn(1)
      if (key === 'ArrowLeft') onTurn(-1)
    }
    addEventListener('keydown', handleKeyDown)
    return () => removeEventListener('keydown', handleKeyDown)
  }, [])
}
