import { useMemo } from 'react'
import { useTimedSteps } from '../motion/use-timed-steps'
import { hintBubbleWidth } from './bubble-width'
import styles from './hint-bubble.module.css'

interface HintBubbleProps {
  text: string
  visible?: boolean
  onTap?: () => void
  /** Distance of the arrow from the left edge of the bubble. Default: centred. */
  arrowLeftPx?: number
  /** Delay before the bubble appears for the first time. */
  delayMs?: number
  /** Positions the bubble on the page. */
  className?: string
}

/** Speech bubble with an arrow that points down at something and explains how to use it. */
export function HintBubble({
  text,
  visible = true,
  onTap,
  arrowLeftPx,
  delayMs = 300,
  className,
}: HintBubbleProps) {
  const isShown = useTimedSteps([delayMs], visible) > 0 && visible
  const width = useMemo(() => hintBubbleWidth(text, measureLine), [text])
  const Element = onTap ? 'button' : 'p'
  return (
    <Element
      className={[styles.bubble, !isShown && styles.hidden, className].filter(Boolean).join(' ')}
      style={{ width }}
      onClick={onTap}
      aria-hidden={!isShown}
    >
      {text}
      <svg
        className={styles.arrow}
        viewBox="0 0 30 11"
        style={{ left: arrowLeftPx ?? 'calc(50% - 15px)' }}
        aria-hidden
      >
        <path d="M0 0h30c-4 0-6.5 1.5-9 4l-4 4.8a2.6 2.6 0 0 1-4 0L9 4C6.5 1.5 4 0 0 0Z" />
      </svg>
    </Element>
  )
}

let context: CanvasRenderingContext2D | null | undefined

function measureLine(line: string): number {
  context ??= document.createElement('canvas').getContext('2d')
  if (!context) return 0
  context.font = `500 14px ${getComputedStyle(document.documentElement).getPropertyValue('--sans')}`
  context.letterSpacing = '-0.14px'
  return Math.ceil(context.measureText(line).width)
}
