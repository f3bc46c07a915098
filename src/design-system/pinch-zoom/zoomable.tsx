import type { ReactNode, Ref } from 'react'
import { TransformComponent, TransformWrapper, type ReactZoomPanPinchRef } from 'react-zoom-pan-pinch'
import styles from './pinch-zoom.module.css'

interface ZoomableProps {
  /** From 1 to 5, while it changes. */
  onZoom?: (zoom: number) => void
  /** Zooms to an element or back to the whole. */
  ref?: Ref<ReactZoomPanPinchRef>
  children: ReactNode
}

/** A photo that is looked at in its place: with two fingers, a double tap or the wheel. */
export function Zoomable({ onZoom, ref, children }: ZoomableProps) {
  return (
    <TransformWrapper ref={ref} minScale={1} maxScale={5} onTransform={(_, { scale }) => onZoom?.(scale)}>
      <TransformComponent wrapperClass={styles.zoomable}>{children}</TransformComponent>
    </TransformWrapper>
  )
}
