import { useEffect, useEffectEvent, useRef, useState, type ReactNode } from 'react'
import { Loader } from '../loader/loader'
import { findScrollParent } from '../scroll/scroll-parent'
import styles from './pull-to-refresh.module.css'

interface PullToRefreshProps {
  /** The loader is visible until the promise has settled. */
  onRefresh: () => Promise<unknown>
  children: ReactNode
}

/**
 * The user has to pull the content down this far to refresh it. It stays there until the new content has
 * loaded.
 */
const refreshThresholdPx = 80
/**
 * Returns how far the content moves when the finger has moved by `distance`. The further the finger pulls,
 * the less the content follows.
 */
const dampenPull = (distance: number) =>
  2 * refreshThresholdPx * (1 - Math.exp(-distance / (3 * refreshThresholdPx)))

/** Lets the user refresh the content by pulling it down. Has to be placed inside the scrolling element. */
export function PullToRefresh({ onRefresh, children }: PullToRefreshProps) {
  const view = useRef<HTMLDivElement>(null)
  const [state, setState] = useState<'idle' | 'pulled' | 'refreshing'>('idle')
  const [shift, setShift] = useState(0)

  const handlePull = useEffectEvent((distance: number) => {
    setState('pulled')
    setShift(dampenPull(distance))
  })
  const handleRelease = useEffectEvent(async (distance: number) => {
    if (dampenPull(distance) >= refreshThresholdPx) {
      setState('refreshing')
      setShift(refreshThresholdPx)
      await onRefresh().catch(() => undefined)
    }
    setShift(0)
    setState('idle')
  })
  const isBusy = useEffectEvent(() => state === 'refreshing')

  useEffect(() => {
    const controller = new AbortController()
    const { signal } = controller
    const element = view.current!
    let start: { x: number; y: number } | undefined
    let distance = 0

    element.addEventListener(
      'touchstart',
      ({ touches: [touch], touches }) => {
        const isAtTop = (findScrollParent(element)?.scrollTop ?? 0) <= 0
        start =
          touch && touches.length === 1 && isAtTop && !isBusy()
            ? { x: touch.clientX, y: touch.clientY }
            : undefined
        distance = 0
      },
      { signal, passive: true },
    )
    element.addEventListener(
      'touchmove',
      (event) => {
        const touch = event.touches[0]
        if (!start || !touch) return
        const dy = touch.clientY - start.y
        // The first movement decides whether this is a pull, or the user scrolls or swipes sideways.
        if (distance === 0 && (dy <= 0 || Math.abs(touch.clientX - start.x) > dy || !event.cancelable)) {
          start = undefined
          return
        }
        event.preventDefault()
        // Releases the button below the finger, because this gesture is not a tap.
        if (distance === 0) event.target?.dispatchEvent(new PointerEvent('pointercancel', { bubbles: true }))
        distance = Math.max(1, dy)
        handlePull(distance)
      },
      { signal, passive: false },
    )
    const release = () => {
      if (start && distance > 0) void handleRelease(distance)
      start = undefined
    }
    element.addEventListener('touchend', release, { signal })
    element.addEventListener('touchcancel', release, { signal })
    return () => controller.abort()
  }, [])

  return (
    <div ref={view} className={styles.pull} data-state={state}>
      {state !== 'idle' && (
        <div className={styles.loader}>
          <Loader progress={state === 'pulled' ? Math.max(0, shift - 52) / 100 : undefined} />
        </div>
      )}
      <div className={styles.content} style={{ transform: shift ? `translateY(${shift}px)` : undefined }}>
        {children}
      </div>
    </div>
  )
}
