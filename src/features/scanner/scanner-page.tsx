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
import { isScanStatusReady } from './scan/scanner-state'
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
  const skipShow = () => progress.skip()

  useEffect(() => keepAwake(), [])
  useEffect(() => setStatusBar('#000'), [])
  useBackAsClose(scanner, () => actions.close())
  const needsPocketNumber = useStateOf(scanner, (state) => state.needsPocketNumber)
  useWhenDue(needsPocketNumber, async () => {
    const pocket = await openNewPocketSheet(scanner.nextPocketNumber)
    if (pocket) scanner.pocketNumberChosen(pocket.number, pocket.name)
    else actions.leave()
  })
  useWhenDue(useStateOf(camera, ({ needsHowTo }) => needsHowTo) && !needsPocketNumber, async () => {
    camera.howToShown()
    await actions.showHowTo('onboarding')
    void camera.cameraStartRequested()
  })
  useWhenDue(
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
      <div className={styles.place}>
        <div className={styles.viewfinder}>
          <Viewfinder
            scanner={scanner}
            camera={camera}
            progress={progress}
            onPickFromGallery={() => void actions.pickFromGallery()}
            onSkip={skipShow}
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
          onSkip={skipShow}
        />
      </div>
    </div>
  )
}

/** Opens what the state asks for, once the page can be seen. */
function useWhenDue(isDue: boolean, open: () => void): void {
  const openNow = useEffectEvent(open)
  useEffect(() => {
    if (isDue) openNow()
  }, [isDue])
}

/** The phone's Back asks too before it throws a scan away. */
function useBackAsClose(scanner: ScannerBloc, close: () => Promise<boolean>): void {
  const isUnderWay = useStateOf(scanner, ({ status }) => isScanStatusReady(status))
  const closeNow = useEffectEvent(close)
  useEffect(() => {
    if (!isUnderWay) return
    let isAsked = false
    let stop = () => {}
    const ask = async () => {
      isAsked = true
      isAsked = await closeNow()
      if (isAsked) stop()
    }
    // Each Back uses up one step, so there is always another. It lies above the question, which no Back answers.
    const waitForBack = () => {
      stop = backHandlers.register(() => {
        if (!isAsked) void ask()
        waitForBack()
      })
    }
    waitForBack()
    return () => stop()
  }, [isUnderWay])
}
