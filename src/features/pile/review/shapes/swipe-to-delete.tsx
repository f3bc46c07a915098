import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react'
import { Icon } from '../../../../design-system'
import styles from './swipe-to-delete.module.css'

interface SwipeToDeleteProps {
  /** Shown behind the row while the user swipes it. */
  label: string
  isDisabled?: boolean
  onDelete: () => void
  children: ReactNode
}

/** Distance after which the row starts to follow the finger. */
const swipeThresholdPx = 12
/** Share of its width by which a row has to be swiped to be deleted. */
const deleteShare = 0.35

/** A row that the user deletes by swiping it to the left. */
export function SwipeToDelete({ label, isDisabled, onDelete, children }: SwipeToDeleteProps) {
  const row = useRef<HTMLDivElement>(null)
  const handleDelete = useEffectEvent(onDelete)

  useEffect(() => {
    const element = row.current!
    if (isDisabled) return
    let start: { x: number; y: number } | undefined
    let offsetPx = 0
    const setOffset = (x: number) => {
      offsetPx = Math.min(0, x)
      element.style.translate = offsetPx ? `${offsetPx}px` : ''
      element.parentElement!.toggleAttribute('data-swiped', offsetPx < 0)
    }
    const handleTouchStart = ({ touches }: TouchEvent) => {
      const [touch] = touches
      start = touches.length === 1 && touch ? { x: touch.clientX, y: touch.clientY } : undefined
      element.style.transition = 'none'
    }
    const handleTouchMove = (event: TouchEvent) => {
      const [touch] = event.touches
      if (!start || !touch) return
      const dx = touch.clientX - start.x
      const dy = touch.clientY - start.y
      if (offsetPx === 0 && Math.abs(dy) > Math.max(swipeThresholdPx, -dx)) start = undefined
      else if (offsetPx < 0 || dx < -swipeThresholdPx) {
        event.preventDefault()
        setOffset(dx + swipeThresholdPx)
      }
    }
    const handleTouchEnd = ({ type }: TouchEvent) => {
      start = undefined
      element.style.transition = ''
      // After `touchcancel` the swipe was interrupted by the system, not finished by the user.
      const isFinished = type === 'touchend' && -offsetPx >= element.clientWidth * deleteShare
      if (!isFinished) return setOffset(0)
      setOffset(-element.clientWidth)
      setTimeout(() => {
        handleDelete()
        // If the row can't be deleted, it is shown again and has to be back in its place.
        setOffset(0)
      }, 200)
    }
    element.addEventListener('touchstart', handleTouchStart, { passive: true })
    element.addEventListener('touchmove', handleTouchMove, { passive: false })
    element.addEventListener('touchend', handleTouchEnd)
    element.addEventListener('touchcancel', handleTouchEnd)
    return () => {
      element.removeEventListener('touchstart', handleTouchStart)
      element.removeEventListener('touchmove', handleTouchMove)
      element.removeEventListener('touchend', handleTouchEnd)
      element.removeEventListener('touchcancel', handleTouchEnd)
    }
  }, [isDisabled])

  return (
    <div className={styles.container}>
      <span className={styles.deleteLabel} aria-hidden>
        <Icon name="delete-m" size={24} />
        {label}
      </span>
      <div ref={row} className={styles.row}>
        {children}
      </div>
    </div>
  )
}
