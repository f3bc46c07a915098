import type { ReactNode } from 'react'
import { TransformComponent, TransformWrapper } from 'react-zoom-pan-pinch'
import styles from './pinch-zoom.module.css'

interface ZoomableProps {
  /** From 1 to 5, while it changes. */
  onZoom?: (zoom: number) => void
  /** One finger moves something on the photo, not the photo. */
  isHeld?: boolean
  children: ReactNode
}

/** A photo that is looked at in its place: with two fingers, a double tap or the wheel. */
export function Zoomable({ onZoom, isHeld = false, children }: ZoomableProps) {
  return (
    <TransformWrapper
      minScale={1}
      maxScale={5}
      panning={{ disabled: isHeld }}
      doubleClick={{ disabled: isHeld }}
      onTransform={(_, { scale }) => onZoom?.(scale)}
    >
      <TransformComponent wrapperClass={styles.zoomable}>{children}</TransformComponent>
    </TransformWrapper>
  )
}
