import { useEffect, useEffectEvent, useMemo } from 'react'
import { useNavigator } from '../../core/navigation/navigator'
import { backHandlers } from '../../core/navigation/back-handlers'
import { useStateOf } from '../../core/use-state-of'
import { keepAwake, setStatusBar } from '../../platform/screen'
import { openNewPocketSheet } from '../pockets'
import { CaptureControls } from './controls/capture-controls'
import { PartsCount } from './controls/parts-count'
import { ScanModeRow } from './panels/scan-mode-row'
import { ScannerTopBar } from './panels/scanner-top-bar'
import type { ScanCameraBloc } from './camera/scan-camera-bloc'
import type { ScanProgress } from './scan/scan-progress'
import type { ScannerBloc } from './scan/scanner-bloc'
import { wouldLoseScan } from './scan/scanner-state'
import { ScannerActions } from './scanner-actions'
import styles from './scanner-page.module.css'
import { Viewfinder } from './viewfinder/viewfinder'

interface ScannerPageProps {
  scanner: ScannerBloc
  camera: ScanCameraBloc
  progress: ScanProgress
}

export function ScannerPage({ scanner, camera, progress }: ScannerPageProps) {
  const navigator = useNavigator()
  const actions = useMemo(() => new ScannerActions(scanner, camera, navigator), [scanner, camera, navigator])
  const skipReveal = () => progress.skip()

  useEffect(() => keepAwake(), [])
  useEffect(() => setStatusBar('#000'), [])
  useBackToClose(scanner, () => actions.close())
  const needsPocketNumber = useStateOf(scanner, (state) => state.needsPocketNumber)
  useOpenWhen(needsPocketNumber, async () => {
    const pocket = await openNewPocketSheet(scanner.nextPocketNumber)
    if (pocket) scanner.pocketNumberChosen(pocket.number, pocket.name)
    else actions.leave()
  })
  useOpenWhen(useStateOf(camera, ({ needsHowTo }) => needsHowTo) && !needsPocketNumber, async () => {
    camera.howToShown()
    await actions.showHowTo('onboarding')
    void camera.cameraStartRequested()
  })
  useOpenWhen(
    useStateOf(scanner, ({ needsWarning }) => needsWarning),
    () => actions.showWarning(),
  )

  return (
    <div className={styles.scanner} data-testid="scannerScreen">
      <ScannerTopBar
        onClose={() => void actions.close()}
        onHowTo={() => void actions.showHowTo('scanner')}
        onImageChosen={(source) => actions.scanSample(source)}
      />
      <div className={styles.viewfinderArea}>
        <div className={styles.viewfinder}>
          <Viewfinder
            scanner={scanner}
            camera={camera}
            progress={progress}
            onPickFromGallery={() => void actions.pickFromGallery()}
            onSkip={skipReveal}
          />
        </div>
      </div>
      <h1>
        <ScanModeRow
          scanner={scanner}
          camera={camera}
          onHowTo={() => void actions.showHowTo('scanner')}
          onWarning={() => actions.showWarning()}
          onTryAgain={() => void actions.tryAgain()}
          onPuzzles={() => void actions.acceptScan('puzzles')}
        />
      </h1>
      <div className={styles.bottom}>
        <PartsCount scanner={scanner} />
        <CaptureControls
          scanner={scanner}
          camera={camera}
          onStartScanning={() => actions.startScanning()}
          onPickFromGallery={() => void actions.pickFromGallery()}
          onRetake={() => actions.retake()}
          onContinue={() => void actions.acceptScan()}
          onSkip={skipReveal}
        />
      </div>
    </div>
  )
}

/**
 * Calls `open` as soon as `isNeeded` is true and the page is visible: effects don't run in a page that
 * React's `<Activity>` hides.
 */
function useOpenWhen(isNeeded: boolean, open: () => void): void {
  const onNeeded = useEffectEvent(open)
  useEffect(() => {
    if (isNeeded) onNeeded()
  }, [isNeeded])
}

/** Lets the phone's Back button ask before it discards a scan. */
function useBackToClose(scanner: ScannerBloc, close: () => Promise<boolean>): void {
  const hasScan = useStateOf(scanner, wouldLoseScan)
  const onBack = useEffectEvent(close)
  useEffect(() => {
    if (!hasScan) return
    let isClosing = false
    let unregister = () => {}
    const requestClose = async () => {
      isClosing = true
      isClosing = await onBack()
      if (isClosing) unregister()
    }
    // Back unregisters the handler that it calls, so a new one is registered each time. `isClosing` is also
    // true while the confirmation dialog is open. Back then does nothing.
    const registerHandler = () => {
      unregister = backHandlers.register(() => {
        if (!isClosing) void requestClose()
        registerHandler()
      })
    }
    registerHandler()
    return () => unregister()
  }, [hasScan])
}
