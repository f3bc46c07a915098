import { useSyncExternalStore, type ReactNode } from 'react'
import styles from './toast.module.css'

let text = ''
let timer: ReturnType<typeof setTimeout> | undefined
const listeners = new Set<() => void>()

/** Says in passing that something is done. While it shows, the same words don't start it anew. */
export function showToast(message: string, milliseconds = 2000): void {
  if (timer && message === text) return
  clearTimeout(timer)
  text = message
  timer = setTimeout(() => {
    timer = undefined
    notify()
  }, milliseconds)
  notify()
}

function notify(): void {
  for (const listener of [...listeners]) listener()
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** Where `showToast` speaks. Stands once in the app. */
export function ToastPlace() {
  const isShown = useSyncExternalStore(subscribe, () => timer !== undefined)
  const message = useSyncExternalStore(subscribe, () => text)
  return <Toast isShown={isShown}>{message}</Toast>
}

/** A dark pill near the bottom edge. It takes no touches. */
export function Toast({ isShown, children }: { isShown: boolean; children: ReactNode }) {
  return (
    <output className={styles.place}>
      <p className={styles.toast} data-shown={isShown} aria-hidden={!isShown}>
        {children}
      </p>
    </output>
  )
}
