import type { ReactNode } from 'react'
import { useStateOf } from '../../../core/use-state-of'
import { LoadingText, Icon, Pressable } from '../../../design-system'
import { type Translate, useText } from '../../../l10n'
import { PartsSourceIcon, sourceTitles } from '../../parts-source'
import type { CameraStatus } from '../../../core/photo-camera'
import type { ScanCameraBloc } from '../camera/scan-camera-bloc'
import type { ScannerBloc } from '../scan/scanner-bloc'
import { hasFailed, isFinishingReveal, type ScannerState } from '../scan/scanner-state'
import styles from './scan-mode-row.module.css'

interface ScanModeRowProps {
  scanner: ScannerBloc
  camera: ScanCameraBloc
  onHowTo: () => void
  onWarning: () => void
  onTryAgain: () => void
  /** Called when the user taps the row after a scan with enough bricks for a puzzle. */
  onPuzzles: () => void
}

/** Shows what is being scanned, and the progress or a problem. */
export function ScanModeRow({
  scanner,
  camera,
  onHowTo,
  onWarning,
  onTryAgain,
  onPuzzles,
}: ScanModeRowProps) {
  const t = useText()
  const { mode } = scanner.state
  const title = useStateOf(scanner, ({ pocketNumber }) =>
    mode === 'multiscan' ? t('pocketNumberLabel', { count: pocketNumber }) : t(sourceTitles[mode]),
  )
  const problem = useStateOf(scanner, problemOf)
  const hasPuzzles = useStateOf(scanner, (state) => state.status === 'finish' && state.puzzlesCount > 0)
  const cameraStatus = useStateOf(camera, (state) => state.status)
  const status = useStateOf(scanner, (state) => statusOf(state, cameraStatus, t))

  if (problem === 'warning') return <Alert title={title} link={t('Low-quality scan')} onTap={onWarning} />
  if (problem) return <Alert title={t(problem)} link={t('Try again')} onTap={onTryAgain} />
  return (
    <Pressable className={styles.row} onClick={hasPuzzles ? onPuzzles : onHowTo}>
      <PartsSourceIcon mode={mode} />
      <span className="medium-16">
        <span className={`${styles.title} accent`}>{title}</span>
        <span className={styles.status} data-has-puzzles={hasPuzzles || undefined} aria-live="polite">
          {status.endsWith('...') || status.endsWith('…') ? <LoadingText>{status}</LoadingText> : status}
          {hasPuzzles && <Icon name="arrow-right-S-slim" />}
        </span>
      </span>
    </Pressable>
  )
}

function Alert({ title, link, onTap }: { title: ReactNode; link: string; onTap: () => void }) {
  return (
    <Pressable className={styles.row} onClick={onTap}>
      <Icon name="badge-alert-L" className={styles.badge} />
      <span className="medium-16" aria-live="assertive">
        <span className={styles.alertTitle}>{title}</span>
        <span className={styles.link}>
          {link}
          <Icon name="arrow-right-S-slim" />
        </span>
      </span>
    </Pressable>
  )
}

function problemOf(state: ScannerState) {
  if (state.status === 'error') {
    if (state.isServerBusy) return 'Many people are scanning right now. Try again in a moment'
    if (!state.isPhotoKept) return 'Unable to read the scan'
    return state.isStorageBlocked ? 'No Internet. Reconnecting…' : 'No Internet. Your photo is waiting here'
  }
  if (hasFailed(state)) return 'Ideas didn’t load'
  if (state.finishStatus === 'error') return 'Not saved yet'
  return state.status === 'finish' && !state.quality.isGood ? 'warning' : null
}

function statusOf(state: ScannerState, camera: CameraStatus, t: Translate): string {
  if (camera === 'captureInProgress') return t('Preparing...')
  // The viewfinder already explains the camera's error.
  if (camera === 'failure') return ''
  const { sentPercent, mode, status, partsCount, ideasCount, puzzlesCount } = state
  if (status === 'finish' && mode === 'multiscan') return t('Done!')
  if (status === 'finish' && !ideasCount && !puzzlesCount) return t('More bricks bring more ideas')
  if (status === 'finish') {
    const puzzles = puzzlesCount > 0 ? t('puzzlesCountLead', { count: puzzlesCount }) : ''
    return puzzles + t('ideasCountTail', { count: ideasCount })
  }
  if (isFinishingReveal(state)) return t('Picking up ideas')
  if (status === 'processing' && partsCount > 0) return t('Analyzing...')
  if (sentPercent !== null) return `${t('Sending the photo')} ${sentPercent}%`
  if (status === 'preparing' || status === 'processing') return t('Scanning...')
  return t('Point camera at the parts laid out')
}
