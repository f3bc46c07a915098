import { useEffect, useEffectEvent } from 'react'
import { type Tab, useNavigator } from '../../core/navigation/navigator'
import { overlays } from '../../core/navigation/overlays'
import { useStateOf } from '../../core/use-state-of'
import { openConfirmDialog } from '../../design-system'
import { useText } from '../../l10n'
import { pickImage } from '../../platform/pick-image'
import { keepAwake, setStatusBar } from '../../platform/screen'
import { soundFeedback } from '../../platform/sound-feedback'
import { openNewPocketSheet } from '../pockets'
import { CaptureControls } from './controls/capture-controls'
import { showHowPocketsScanSheet } from './how-to/pockets-guide'
import { showHowToScanSheet } from './how-to/tutorial'
import { PartsCount } from './controls/parts-count'
import { ScanModeRow } from './panels/scan-mode-row'
import { showScanWarning } from './panels/scan-warning'
import { ScannerTopBar } from './panels/scanner-top-bar'
import type { HowToSource } from './scan/scan-analytics'
import type { ScanCameraBloc } from './camera/scan-camera-bloc'
import type { ScanImageSource } from './camera/scan-images'
import type { ScanProgress } from './scan/scan-progress'
import type { ScannerBloc } from './scan/scanner-bloc'
import { isScanStatusReady } from './scan/scanner-state'
import styles from './scanner-page.module.css'
import { Viewfinder } from './viewfinder/viewfinder'

interface ScannerPageProps {
  scanner: ScannerBloc
  camera: ScanCameraBloc
  progress: ScanProgress
}

export function ScannerPage({ scanner, camera, progress }: ScannerPageProps) {
  const t = useText()
  const navigator = useNavigator()
  const isSingle = scanner.state.mode === 'single'

  const showHowTo = (source: HowToSource) => {
    scanner.report.howToShown(source, scanner.state)
    return isSingle ? showHowToScanSheet('dark') : showHowPocketsScanSheet()
  }

  const startScanning = () => {
    soundFeedback.playHapticFeedback('mediumImpact')
    scanner.report.startTapped(scanner.state)
    camera.shutterFlashed()
    void camera.photoCaptureRequested()
  }

  const scanImage = (source: ScanImageSource) => {
    scanner.scanSessionReset()
    void camera.scanImageChosen(source)
  }

  const pickFromGallery = async () => {
    soundFeedback.playHapticFeedback('mediumImpact')
    const file = await pickImage()
    camera.shutterFlashed()
    if (file) scanImage({ kind: 'customImage', file })
  }

  const scanSample = (source: ScanImageSource) => {
    camera.shutterFlashed()
    scanImage(source)
  }

  const retake = () => {
    scanner.scanSessionReset()
    void camera.cameraStartRequested()
  }

  const goOn = async (tab: Tab = 'ideas') => {
    const isKept = await scanner.scanFinishRequested()
    if (!isKept) return
    if (!isSingle) {
      const { scanId, imageUrl, pocketNumber, recognitionItems: parts } = scanner.state
      const scan = { id: scanId, scanNumber: pocketNumber, verifiedParts: 0, imageUrl }
      void navigator.replace('/scanEdit', { scanId, isNew: true, pile: { scan, parts } })
      return
    }
    navigator.selectTab(tab)
    navigator.pop()
  }

  const skipShow = () => progress.showSkipped()

  const tryAgain = () => (scanner.state.finishStatus === 'error' ? goOn() : scanner.scanRetried())

  const leave = (state = scanner.state) => {
    scanner.report.closeTapped(state)
    navigator.pop()
  }

  /** Gives whether the user leaves. */
  const close = async () => {
    const { state } = scanner
    const isLeaving =
      !isScanStatusReady(state.status) ||
      // It is kept all the same.
      state.finishStatus === 'loading' ||
      (await openConfirmDialog({
        title: t('Discard results?'),
        text: t('If you go back now you will lose the results of current scan'),
        action: t('Discard'),
        refusal: t('Keep'),
        isDestructive: true,
        isDark: true,
      }))
    if (isLeaving) leave(state)
    return isLeaving
  }

  const warn = () => {
    scanner.warningShown()
    void showScanWarning(scanner.state.quality, {
      onHowTo: () => void showHowTo('warning'),
      onRetake: retake,
    })
  }

  useEffect(() => keepAwake(), [])
  useEffect(() => setStatusBar('#000'), [])
  useBackAsClose(scanner, close)
  const needsPocketNumber = useStateOf(scanner, (state) => state.needsPocketNumber)
  useWhenDue(needsPocketNumber, async () => {
    const pocket = await openNewPocketSheet(scanner.nextPocketNumber)
    if (pocket) scanner.pocketNumberChosen(pocket.number, pocket.name)
    else leave()
  })
  useWhenDue(useStateOf(camera, ({ needsHowTo }) => needsHowTo) && !needsPocketNumber, async () => {
    camera.howToShown()
    await showHowTo('onboarding')
    void camera.cameraStartRequested()
  })
  useWhenDue(
    useStateOf(scanner, ({ needsWarning }) => needsWarning),
    warn,
  )

  return (
    <div className={styles.scanner} data-testid="scannerScreen">
      <ScannerTopBar
        onClose={() => void close()}
        onHowTo={() => void showHowTo('scanner')}
        onImageChosen={scanSample}
      />
      <div className={styles.place}>
        <div className={styles.viewfinder}>
          <Viewfinder
            scanner={scanner}
            camera={camera}
            progress={progress}
            onPickFromGallery={() => void pickFromGallery()}
            onSkip={skipShow}
          />
        </div>
      </div>
      <ScanModeRow
        scanner={scanner}
        camera={camera}
        onHowTo={() => void showHowTo('scanner')}
        onWarning={warn}
        onTryAgain={() => void tryAgain()}
        onPuzzles={() => void goOn('puzzles')}
      />
      <div className={styles.bottom}>
        <PartsCount scanner={scanner} />
        <CaptureControls
          scanner={scanner}
          camera={camera}
          onStartScanning={startScanning}
          onPickFromGallery={() => void pickFromGallery()}
          onRetake={retake}
          onContinue={() => void goOn()}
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
      stop = overlays.opened(() => {
        if (!isAsked) void ask()
        waitForBack()
      })
    }
    waitForBack()
    return () => stop()
  }, [isUnderWay])
}
