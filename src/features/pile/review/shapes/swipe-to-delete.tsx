import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react'
import { Icon } from '../../../../design-system'
import styles from './swipe-to-delete.module.css'

interface SwipeToDeleteProps {
  /** What happens, in a word. */
  label: string
  isDisabled?: boolean
  onDelete: () => void
  children: ReactNode
}

/** How far a finger must go before a row follows it, and what share of its width sends it away. */
const swipeThresholdPx = 12
const deleteShare = 0.35

/** A row that is thrown out to the left. */
export function SwipeToDelete({ label, isDisabled, onDelete, children }: SwipeToDeleteProps) {
  const row = useRef<HTMLDivElement>(null)
  const away = useEffectEvent(onDelete)

  useEffect(() => {
    const element = row.current!
    if (isDisabled) return
    let start: { x: number; y: number } | undefined
    let gone = 0
    const show = (x: number) => {
      gone = Math.min(0, x)
      element.style.translate = gone ? `${gone}px` : ''
      element.parentElement!.toggleAttribute('data-swiped', gone < 0)
    }
    const down = ({ touches }: TouchEvent) => {
      const [touch] = touches
      start = touches.length === 1 && touch ? { x: touch.clientX, y: touch.clientY } : undefined
      element.style.transition = 'none'
    }
    const move = (event: TouchEvent) => {
      const [touch] = event.touches
      if (!start || !touch) return
      const dx = touch.clientX - start.x
      const dy = touch.clientY - start.y
      if (gone === 0 && Math.abs(dy) > Math.max(swipeThresholdPx, -dx)) start = undefined
      else if (gone < 0 || dx < -swipeThresholdPx) {
        event.preventDefault()
        show(dx + swipeThresholdPx)
      }
    }
    const up = () => {
      start = undefined
      element.style.transition = ''
      if (-gone < element.clientWidth * deleteShare) return show(0)
      show(-element.clientWidth)
      setTimeout(() => {
        away()
        // Should it come back because it couldn't be deleted, it stands in its place.
        show(0)
      }, 200)
    }
    element.addEventListener('touchstart', down, { passive: true })
    element.addEventListener('touchmove', move, { passive: false })
    element.addEventListener('touchend', up)
    element.addEventListener('touchcancel', up)
    return () => {
      element.removeEventListener('touchstart', down)
      element.removeEventListener('touchmove', move)
      element.removeEventListener('touchend', up)
      element.removeEventListener('touchcancel', up)
    }
  }, [isDisabled])

  return (
    <div className={styles.place}>
      <span className={styles.below} aria-hidden>
        <Icon name="delete-m" size={24} />
        {label}
      </span>
      <div ref={row} className={styles.row}>
        {children}
      </div>
    </div>
  )
}
