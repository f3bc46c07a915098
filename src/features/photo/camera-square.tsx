import { type PointerEvent, useEffect, useRef, useState } from 'react'
import { Icon, Pressable, CameraPreview } from '../../design-system'
import { useText } from '../../l10n'
import type { Camera } from '../../platform/camera'
import styles from './camera-square.module.css'

/** The first one holds when the camera opens: a build is small. */
const zoomSteps = [2, 3, 1]

/** What the camera sees. Two fingers zoom, so does the button; a tap says where to focus. */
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
      {/* A keyboard has nothing to aim with; the lens focuses by itself. */}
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

/** `onZoom` gets what the value was when the second finger came, times how far the two have parted since. */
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
