import { useEffect, useRef } from 'react'
import type { Box } from '../../core/models/pile-part'
import { createHighlight, type HighlightVariant } from './highlight-variants'
import { HighlightPainter } from './highlight-painter'
import styles from './part-highlight.module.css'

interface PartHighlightProps {
  variant: HighlightVariant
  /** In fractions of the photo. */
  boxes: readonly Box[]
  chosen?: readonly Box[]
  /** How much the photo is enlarged, from 1 to 5: lines stay thin and sharp. */
  zoom?: number
}

const noBoxes: readonly Box[] = []

/** Lies over a photo, in an element that the photo fills. Windows in its veil open and close softly. */
export function PartHighlight({ variant, boxes, chosen = noBoxes, zoom = 1 }: PartHighlightProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const painter = useRef<HighlightPainter>(null)
  // Without lines nothing is fine enough for every pixel, and this look changes many times a second.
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
