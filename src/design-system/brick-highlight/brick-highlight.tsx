import { useEffect, useRef } from 'react'
import type { Box } from '../../core/models/brick'
import { createHighlight, type HighlightVariant } from './highlight-variants'
import { HighlightPainter } from './highlight-painter'
import styles from './brick-highlight.module.css'

interface BrickHighlightProps {
  variant: HighlightVariant
  /** Fractions of the photo's width and height. */
  boxes: readonly Box[]
  chosen?: readonly Box[]
  /** Scale of the photo, from 1 to 5. Lines become thinner when the photo is enlarged. */
  zoom?: number
}

const noBoxes: readonly Box[] = []

/** Highlights the bricks in a photo. Has to be placed in an element that the photo fills. */
export function BrickHighlight({ variant, boxes, chosen = noBoxes, zoom = 1 }: BrickHighlightProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const painter = useRef<HighlightPainter>(null)
  // The `scan` variant changes many times a second. It has no thin lines, so a lower resolution is enough.
  const isCoarse = variant === 'scan'
  const sharpness = zoom > 1 ? 2 : 1

  useEffect(() => {
    const element = canvas.current!
    painter.current ??= new HighlightPainter(element)
    const resizeCanvas = () => {
      const scale = isCoarse ? 1 : devicePixelRatio * sharpness
      painter.current?.resize(
        Math.round(element.clientWidth * scale),
        Math.round(element.clientHeight * scale),
      )
    }
    resizeCanvas()
    const observer = new ResizeObserver(resizeCanvas)
    observer.observe(element)
    return () => observer.disconnect()
  }, [isCoarse, sharpness])

  useEffect(() => {
    painter.current?.show(() => createHighlight(variant, boxes, chosen, zoom))
  }, [variant, boxes, chosen, zoom])

  useEffect(() => () => painter.current?.stop(), [])

  return <canvas ref={canvas} className={styles.highlight} data-coarse={isCoarse || undefined} aria-hidden />
}
