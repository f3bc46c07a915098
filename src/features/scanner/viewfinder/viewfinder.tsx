import { type CSSProperties, useEffect, useRef } from 'react'
import type { Box } from '../../../core/models/brick'
import { useStateOf } from '../../../core/use-state-of'
import { Bitmap, CameraErrorState, MotionToken, BrickHighlight, CameraPreview } from '../../../design-system'
import type { ScanCameraBloc } from '../camera/scan-camera-bloc'
import { frameMoveMs, type ScanProgress } from '../scan/scan-progress'
import type { ScannerBloc } from '../scan/scanner-bloc'
import { isRevealPending, type ScannerState } from '../scan/scanner-state'
import { Guidance } from './guidance'
import styles from './viewfinder.module.css'

interface ViewfinderProps {
  scanner: ScannerBloc
  camera: ScanCameraBloc
  progress: ScanProgress
  onPickFromGallery: () => void
  /** Skips the animation that reveals the detected bricks one after another. */
  onSkip: () => void
}

/**
 * Shows the camera's picture, then the photo, then the detected bricks. Its parent must have an aspect ratio
 * of 3:4.
 */
export function Viewfinder({ scanner, camera, progress, onPickFromGallery, onSkip }: ViewfinderProps) {
  const { status, problem, camera: activeCamera, still, flashCount } = useStateOf(camera)
  const stage = useStateOf(scanner, stageOf)
  const frame = useStateOf(progress, (state) => state.frame)
  const isRevealing = useStateOf(scanner, isRevealPending)
  const isAiming = !still && !problem
  const isPhotoTaken = status === 'captureInProgress' || status === 'captureSuccess'

  return (
    <div
      className={styles.window}
      data-frame={frame}
      data-stage={stage}
      data-testid="viewfinder"
      style={{ '--frame-move-duration': `${frameMoveMs[frame]}ms` } as CSSProperties}
    >
      {activeCamera && (
        <CameraPreview
          camera={activeCamera}
          className={styles.preview}
          data-ready={status !== 'initializing'}
        />
      )}
      {still && stage !== 'found' && <Bitmap picture={still} className={styles.picture} />}
      <div className={styles.dim} data-shown={stage === 'failed' || (stage === 'aiming' && isPhotoTaken)} />
      {stage === 'searching' && <div className={styles.frame} />}
      {still && (stage === 'searching' || stage === 'found') && (
        <FoundBricks scanner={scanner} still={still} />
      )}
      {(stage === 'aiming' || stage === 'failed' || stage === 'empty') && (
        <Guidance isLive={isAiming && status === 'ready'} />
      )}
      {problem && (
        <CameraErrorState
          problem={problem}
          onRetry={() => void camera.cameraStartRequested()}
          onPickFromGallery={onPickFromGallery}
        />
      )}
      {isRevealing && (
        <button type="button" tabIndex={-1} aria-hidden className={styles.skip} onClick={onSkip} />
      )}
      <Flash count={flashCount} />
    </div>
  )
}

function FoundBricks({ scanner, still }: { scanner: ScannerBloc; still: ImageBitmap }) {
  const boxes = useStateOf(scanner, ({ partBoxes }) => partBoxes)
  const isComplete = useStateOf(scanner, ({ isRevealFinished }) => isRevealFinished)
  if (boxes.length === 0) return null
  return (
    <div className={styles.found} data-complete={isComplete || undefined}>
      <Bitmap picture={still} className={styles.picture} />
      <HighlightedBricks scanner={scanner} boxes={boxes} />
    </div>
  )
}

/** A separate component, so that only the highlights render again for each revealed brick. */
function HighlightedBricks({ scanner, boxes }: { scanner: ScannerBloc; boxes: readonly Box[] }) {
  const shown = useStateOf(scanner, ({ shownBoxes }) => shownBoxes)
  return <BrickHighlight variant="scan" boxes={boxes} chosen={shown} />
}

function Flash({ count }: { count: number }) {
  const flash = useRef<HTMLDivElement>(null)
  const lastCount = useRef(count)
  useEffect(() => {
    if (count === lastCount.current) return
    lastCount.current = count
    const { duration } = MotionToken.quick
    flash.current?.animate({ opacity: [0, 1, 0] }, { duration: 2 * duration })
  }, [count])
  return <div ref={flash} className={styles.flash} />
}

type Stage = 'aiming' | 'searching' | 'found' | 'empty' | 'failed'

function stageOf({ status, isRevealStarted, partBoxes }: ScannerState): Stage {
  if (status === 'initial') return 'aiming'
  if (status === 'error') return 'failed'
  if (!isRevealStarted) return 'searching'
  return partBoxes.length > 0 ? 'found' : 'empty'
}
