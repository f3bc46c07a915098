import { useSyncExternalStore, type ReactNode } from 'react'
import { isForbidden, throwUnlessApiError } from '../../core/api/api'
import { getText } from '../../l10n'
import { Icon, type IconName } from '../icon/icon'
import styles from './toast.module.css'

interface ToastOptions {
  icon?: IconName
  /** How long it shows; two seconds when absent. */
  durationMs?: number
}

let currentToast: { readonly message: string; readonly icon?: IconName } = { message: '' }
let timer: ReturnType<typeof setTimeout> | undefined
const listeners = new Set<() => void>()

/** Says in passing that something is done. While it shows, the same words don't start it anew. */
export function showToast(message: string, { icon, durationMs = 2000 }: ToastOptions = {}): void {
  if (timer && message === currentToast.message) return
  clearTimeout(timer)
  currentToast = { message, icon }
  timer = setTimeout(() => {
    timer = undefined
    notify()
  }, durationMs)
  notify()
}

/** For what the user has asked for and could not be done. */
export function showErrorToast(error?: unknown): void {
  const reason = isForbidden(error)
    ? 'This account can no longer show anything to others'
    : 'Something went wrong. Try again'
  showToast(getText()(reason))
}

/**
 * For a tap that asks the server for something. Gives whether it worked; if not, `tell` says so. A fault of our own is
 * thrown on, so that it is seen.
 */
export async function tryWithToast(
  promise: Promise<unknown>,
  onError: (error: unknown) => void = showErrorToast,
): Promise<boolean> {
  try {
    await promise
    return true
  } catch (error) {
    onError(error)
    throwUnlessApiError(error)
    return false
  }
}

function notify(): void {
  for (const listener of [...listeners]) listener()
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** Where `showToast` speaks. Stands once in the app. */
export function ToastContainer() {
  const isShown = useSyncExternalStore(subscribe, () => timer !== undefined)
  const { message, icon } = useSyncExternalStore(subscribe, () => currentToast)
  return (
    <Toast isShown={isShown} icon={icon}>
      {message}
    </Toast>
  )
}

interface ToastProps {
  isShown: boolean
  icon?: IconName
  children: ReactNode
}

/** A dark pill near the bottom edge. It takes no touches. */
export function Toast({ isShown, icon, children }: ToastProps) {
  return (
    <output className={styles.container}>
      <p className={styles.toast} data-shown={isShown} aria-hidden={!isShown}>
        {icon && <Icon name={icon} />}
        {children}
      </p>
    </output>
  )
}
