import type { Navigator, Tab } from '../../core/navigation/navigator'
import { openConfirmDialog, showToast } from '../../design-system'
import { getText } from '../../l10n'
import { pickImage } from '../../platform/pick-image'
import { soundFeedback } from '../../platform/sound-feedback'
import type { ScanCameraBloc } from './camera/scan-camera-bloc'
import type { ScanImageSource } from './camera/scan-images'
import { showHowPocketsScanSheet } from './how-to/pockets-guide'
import { showHowToScanSheet } from './how-to/tutorial'
import { showScanWarning } from './panels/scan-warning'
import type { HowToSource } from './scan/scan-analytics'
import type { ScannerBloc } from './scan/scanner-bloc'
import { wouldLoseScan } from './scan/scanner-state'

/** Actions of the scanner's buttons, including the sheets and dialogs that they open. */
export class ScannerActions {
  constructor(
    private readonly scanner: ScannerBloc,
    private readonly camera: ScanCameraBloc,
    private readonly navigator: Navigator,
  ) {}

  showHowTo(source: HowToSource): Promise<unknown> {
    this.scanner.analytics.howToShown(source, this.scanner.state)
    return this.#isSingle ? showHowToScanSheet('dark') : showHowPocketsScanSheet()
  }

  startScanning(): void {
    soundFeedback.playHapticFeedback('mediumImpact')
    this.scanner.analytics.startTapped(this.scanner.state)
    this.camera.shutterFlashed()
    void this.camera.photoCaptureRequested()
  }

  async pickFromGallery(): Promise<void> {
    soundFeedback.playHapticFeedback('mediumImpact')
    const file = await pickImage()
    this.camera.shutterFlashed()
    if (file) this.#scanImage({ kind: 'customImage', file })
  }

  scanSample(source: ScanImageSource): void {
    this.camera.shutterFlashed()
    this.#scanImage(source)
  }

  retake(): void {
    this.scanner.scanSessionReset()
    void this.camera.cameraStartRequested()
  }

  /**
   * Saves the scan, then opens the review of the new pocket or, for quick play, a tab. `tab`: by default the
   * ideas, or the puzzles if only they can be built.
   */
  async acceptScan(tab?: Tab): Promise<void> {
    const outcome = await this.scanner.scanFinishRequested()
    if (outcome === 'failed' && this.scanner.isClosed)
      showToast(getText()('Your photo isn’t sent yet. Go back to its camera to try again'))
    if (outcome !== 'saved') return
    if (!this.#isSingle) {
      const { scanId, imageUrl, pocketNumber, recognitionItems: bricks } = this.scanner.state
      const scan = { id: scanId, scanNumber: pocketNumber, verifiedParts: 0, imageUrl }
      void this.navigator.replace('/scanEdit', { scanId, isNew: true, pile: { scan, parts: bricks } })
      return
    }
    const { ideasCount, puzzlesCount } = this.scanner.state
    this.navigator.selectTab(tab ?? (!ideasCount && puzzlesCount ? 'puzzles' : 'ideas'))
    this.navigator.pop()
  }

  async tryAgain(): Promise<void> {
    await (this.scanner.state.finishStatus === 'error' ? this.acceptScan() : this.scanner.scanRetried())
  }

  showWarning(): void {
    this.scanner.warningShown()
    void showScanWarning(this.scanner.state.quality, {
      onHowTo: () => void this.showHowTo('warning'),
      onRetake: () => this.retake(),
    })
  }

  leave(state = this.scanner.state): void {
    this.scanner.analytics.closeTapped(state)
    this.navigator.pop()
  }

  /** Asks before discarding a scan. Returns whether the user leaves the scanner. */
  async close(): Promise<boolean> {
    const t = getText()
    const { state } = this.scanner
    const isLeaving =
      !wouldLoseScan(state) ||
      (await openConfirmDialog({
        title: t('Discard results?'),
        text: t('If you go back now you will lose the results of current scan'),
        confirmLabel: t('Discard'),
        cancelLabel: t('Keep'),
        isDestructive: true,
        isDark: true,
      }))
    if (isLeaving) this.leave(state)
    return isLeaving
  }

  get #isSingle(): boolean {
    return this.scanner.state.mode === 'single'
  }

  #scanImage(source: ScanImageSource): void {
    this.scanner.scanSessionReset()
    void this.camera.scanImageChosen(source)
  }
}
