import { useEffect, useEffectEvent } from 'react'
import { useNavigator } from '../../core/navigation/navigator'
import { overlays } from '../../core/navigation/overlays'
import { useStateOf } from '../../core/use-state-of'
import { ErrorState, Loader } from '../../design-system'
import { keepAwake, setStatusBar } from '../../platform/screen'
import { type InstructionsBloc, type InstructionsState, isAtEnd } from './instructions-bloc'
import styles from './instructions-page.module.css'
import { isPickedByUser } from './page-parts'
import { BottomPanel } from './panels/bottom-panel'
import { FinishBanner } from './panels/finish-banner'
import { InstructionsTopBar } from './panels/instructions-top-bar'
import { InstructionPagePager } from './views/instruction-page-pager'
import { InstructionPagesGrid } from './views/instruction-pages-grid'
import { ScanMapPager } from './views/scan-map-pager'

const views = {
  instructionList: InstructionPagePager,
  instructionGrid: InstructionPagesGrid,
  singleScanMap: ScanMapPager,
}

export function InstructionsPage({ instructions }: { instructions: InstructionsBloc }) {
  const navigator = useNavigator()
  const status = useStateOf(instructions, (state) => state.status)
  const viewMode = useStateOf(instructions, (state) => state.viewMode)
  const isChromeHidden = useStateOf(instructions, (state) => state.isChromeHidden)
  const hasParts = useStateOf(instructions, hasStrip)
  const isLastPage = useStateOf(instructions, isAtEnd)
  const View = views[viewMode]

  const close = () => {
    const { state } = instructions
    if (state.viewMode !== 'instructionList') return instructions.instructionsViewModeSet('instructionList')
    if (state.status !== 'success') return navigator.pop()
    instructions.report.closeTapped(state)
    navigator.pop(state.currentPageIndex)
  }

  useEffect(() => keepAwake(), [])
  useEffect(() => setStatusBar(isLastPage ? '#000' : '#ccc4bc'), [isLastPage])
  useEffect(
    () =>
      viewMode === 'instructionList'
        ? undefined
        : overlays.opened(() => instructions.instructionsViewModeSet('instructionList')),
    [viewMode, instructions],
  )
  useArrowKeys(viewMode === 'instructionList' ? 0 : 1, (step) =>
    instructions.instructionPageSelected(instructions.state.currentPageIndex + step),
  )

  return (
    <div
      className={styles.builder}
      data-testid="instructionsScreen"
      data-bare={isChromeHidden || undefined}
      data-parts={hasParts || undefined}
      data-finished={isLastPage || undefined}
    >
      {status === 'success' ? (
        <View key={viewMode} instructions={instructions} />
      ) : (
        <div className={styles.waiting}>
          {status === 'error' ? (
            <ErrorState onRetry={() => void instructions.instructionPagesRequested()} />
          ) : (
            <Loader />
          )}
        </div>
      )}
      {status === 'success' && <BottomPanel instructions={instructions} />}
      <div className={styles.top}>
        <FinishBanner isShown={isLastPage} />
        <InstructionsTopBar instructions={instructions} onClose={close} />
      </div>
    </div>
  )
}

function hasStrip(state: InstructionsState): boolean {
  return !!state.pages[state.currentPageIndex]?.parts.length || isPickedByUser(state)
}

/** Turns pages on a keyboard, while no more lies over them than the page's own views. */
function useArrowKeys(ownViews: number, turn: (step: number) => void): void {
  const turnNow = useEffectEvent(turn)
  useEffect(() => {
    const press = ({ key }: KeyboardEvent) => {
      if (overlays.count > ownViews) return
      if (key === 'ArrowRight') turnNow(1)
      if (key === 'ArrowLeft') turnNow(-1)
    }
    addEventListener('keydown', press)
    return () => removeEventListener('keydown', press)
  }, [ownViews])
}
