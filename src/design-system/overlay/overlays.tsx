import { useEffect, useLayoutEffect, useRef, useSyncExternalStore, type ReactNode } from 'react'
import { backHandlers } from '../../core/navigation/back-handlers'
import { useText } from '../../l10n'
import { hasNativeBackTransition } from '../../platform/back-swipe'
import { soundFeedback } from '../../platform/sound-feedback'
import { TapGuard } from '../tap-guard/tap-guard'
import { ToastContainer } from '../toast/toast'
import styles from './overlays.module.css'

/** Closes an overlay and passes the result to the caller that opened it. */
export type Close<Result> = (result?: Result) => void

interface Overlay {
  readonly id: number
  readonly render: () => ReactNode
  readonly close: () => void
  readonly isClosing: boolean
}

let currentOverlays: readonly Overlay[] = []
let lastId = 0
const listeners = new Set<() => void>()

/**
 * Shows a sheet, menu or dialog above all pages. Resolves to the result, or to undefined if the user
 * dismissed the overlay with Back, Escape or a tap beside it.
 */
export function openOverlay<Result>(
  render: (close: Close<Result>) => ReactNode,
): Promise<Result | undefined> {
  soundFeedback.playHapticFeedback('lightImpact')
  return new Promise((resolve) => {
    const id = ++lastId
    const close: Close<Result> = (result) => {
      if (!currentOverlays.some((overlay) => overlay.id === id && !overlay.isClosing)) return
      setOverlays(
        currentOverlays.map((overlay) => (overlay.id === id ? { ...overlay, isClosing: true } : overlay)),
      )
      unregisterBack()
      resolve(result)
    }
    setOverlays([
      ...currentOverlays,
      { id, render: () => render(close), close: () => close(), isClosing: false },
    ])
    const unregisterBack = backHandlers.register(() => close())
  })
}

/** Closes all overlays, for example before a link opens another page. */
export function closeOverlays(): void {
  for (const { close } of currentOverlays.toReversed()) close()
}

function setOverlays(overlays: readonly Overlay[]): void {
  currentOverlays = overlays
  for (const listener of [...listeners]) listener()
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/**
 * Renders the app's pages and all overlays above them. Used once, inside the contexts that overlays read, such
 * as the navigator. Overlays fill the nearest positioned ancestor, which is the phone frame in a wide window.
 */
export function Overlays({ children }: { children: ReactNode }) {
  const overlays = useSyncExternalStore(subscribe, () => currentOverlays)
  const topOverlay = overlays.findLast((overlay) => !overlay.isClosing)

  useEffect(() => {
    if (!topOverlay) return
    const closeOnEscape = (event: KeyboardEvent) => {
      if (event.key === 'Escape') topOverlay.close()
    }
    window.addEventListener('keydown', closeOnEscape)
    return () => window.removeEventListener('keydown', closeOnEscape)
  }, [topOverlay])
  return (
    <>
      <div className={styles.pages} inert={topOverlay !== undefined}>
        {children}
      </div>
      {overlays.map((overlay) => (
        <Layer key={overlay.id} overlay={overlay} isTop={overlay === topOverlay} />
      ))}
      <ToastContainer />
      <TapGuard />
    </>
  )
}

function Layer({ overlay, isTop }: { overlay: Overlay; isTop: boolean }) {
  const t = useText()
  const layer = useRef<HTMLDivElement>(null)
  const { id, isClosing } = overlay

  useLayoutEffect(() => {
    const element = layer.current
    if (!element) return
    if (!isClosing) {
      if (!element.contains(document.activeElement))
        element.querySelector<HTMLElement>('[aria-modal]')?.focus({ preventScroll: true })
      return
    }
    // If the browser already animates Back, the overlay disappears without an animation of its own.
    const exitTransitions = hasNativeBackTransition()
      ? []
      : element.getAnimations({ subtree: true }).filter((animation) => animation instanceof CSSTransition)
    void Promise.allSettled(exitTransitions.map((animation) => animation.finished)).then(() =>
      setOverlays(currentOverlays.filter((other) => other.id !== id)),
    )
  }, [id, isClosing])

  return (
    <div ref={layer} className={styles.layer} data-closing={isClosing || undefined} inert={!isTop}>
      <button
        type="button"
        tabIndex={-1}
        aria-label={t('Close')}
        className={styles.backdrop}
        onClick={overlay.close}
      />
      {overlay.render()}
    </div>
  )
}
