import { useSyncExternalStore, type ReactNode } from 'react'
import { isForbidden, throwUnlessApiError } from '../../core/api/api'
import { getText } from '../../l10n'
import { Icon, type IconName } from '../icon/icon'
import styles from './toast.module.css'

interface ToastOptions {
  icon?: IconName
  /** Default: 2000. */
  durationMs?: number
}

let currentToast: { readonly message: string; readonly icon?: IconName } = { message: '' }
let timer: ReturnType<typeof setTimeout> | undefined
const listeners = new Set<() => void>()

/** Shows a short message. Has no effect while the same message is still visible. */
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

/** Shows that an action of the user has failed. */
export function showErrorToast(error?: unknown): void {
  const reason = isForbidden(error)
    ? 'This account can no longer show anything to others'
    : 'Something went wrong. Try again'
  showToast(getText()(reason))
}

/**
 * Waits for a request that the user has started. Returns whether it succeeded. If not, calls `onError`.
 * Errors that are bugs are thrown again, so that they are reported.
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

/** Displays the messages of `showToast`. Used once in the app. */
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

/** Dark message near the bottom of the screen. Taps go through it. */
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
