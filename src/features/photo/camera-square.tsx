import { type PointerEvent, useEffect, useRef, useState } from 'react'
import { Icon, Pressable, CameraPreview } from '../../design-system'
import { useText } from '../../l10n'
import type { Camera } from '../../platform/camera'
import styles from './camera-square.module.css'

/** Zoom levels of the button. The camera starts with the first one, because builds are small. */
const zoomSteps = [2, 3, 1]

/** Square camera preview. A pinch or the button zooms, and a tap sets the focus. */
export function CameraSquare({ camera }: { camera: Camera }) {
  const t = useText()
  const [zoom, setZoom] = useState(zoomSteps[0]!)
  const [step, setStep] = useState(0)
  const zoomTo = (level: number) => {
    setZoom(level)
    void camera.setZoom(level)
  }
  const pinch = usePinch(zoom, (level) => zoomTo(Math.min(Math.max(level, 1), camera.maxZoom)))

  useEffect(() => {
    void camera.setZoom(zoomSteps[0]!)
  }, [camera])

  const zoomTapped = () => {
    const next = (step + 1) % zoomSteps.length
    setStep(next)
    zoomTo(Math.min(zoomSteps[next]!, camera.maxZoom))
  }
  const focus = ({ clientX, clientY, currentTarget }: React.MouseEvent) => {
    const { left, top, width, height } = currentTarget.getBoundingClientRect()
    void camera.focusAt((clientX - left) / width, (clientY - top) / height)
  }

  return (
    <>
      {/* No keyboard equivalent is needed: the camera also focuses automatically. */}
      {/* oxlint-disable-next-line jsx-a11y/click-events-have-key-events, jsx-a11y/no-static-element-interactions */}
      <div className={styles.view} onClick={focus} {...pinch}>
        <CameraPreview camera={camera} className={styles.video} />
        <span className={styles.corners} aria-hidden>
          {[0, 1, 2, 3].map((corner) => (
            <Icon key={corner} name="viewfinder-scope-angle" size={24} />
          ))}
        </span>
      </div>
      <Pressable className={styles.zoom} aria-label={`${t('Zoom')} ${zoom.toFixed(1)}`} onClick={zoomTapped}>
        {Number(zoom.toFixed(1))}×
      </Pressable>
    </>
  )
}

/** Calls `onZoom` while two fingers move. The zoom grows and shrinks with the distance between them. */
function usePinch(zoom: number, onZoom: (zoom: number) => void) {
  const fingers = useRef(new Map<number, { x: number; y: number }>())
  const start = useRef({ zoom, distance: 0 })

  const distance = () => {
    const [first, second] = [...fingers.current.values()]
    return first && second ? Math.hypot(first.x - second.x, first.y - second.y) : 0
  }
  const pointerMoved = ({ pointerId, clientX: x, clientY: y }: PointerEvent) => {
    if (!fingers.current.has(pointerId)) return
    fingers.current.set(pointerId, { x, y })
    if (start.current.distance) onZoom((start.current.zoom * distance()) / start.current.distance)
  }
  const pointerEnded = ({ pointerId }: PointerEvent) => {
    fingers.current.delete(pointerId)
    start.current = { zoom, distance: 0 }
  }
  return {
    onPointerDown: ({ pointerId, clientX: x, clientY: y }: PointerEvent) => {
      fingers.current.set(pointerId, { x, y })
      start.current = { zoom, distance: distance() }
    },
    onPointerMove: pointerMoved,
    onPointerUp: pointerEnded,
    onPointerCancel: pointerEnded,
  }
}
