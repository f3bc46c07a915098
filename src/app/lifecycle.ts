import type { PickServices } from '../core/services'

/** Pauses sounds while the app is in the background, and keeps `status.visibility` up to date. */
export function watchLifecycle({ sounds, status }: PickServices<'sounds' | 'status'>): void {
  document.addEventListener('visibilitychange', () => {
    const isVisible = document.visibilityState === 'visible'
    if (isVisible) sounds.resume()
    else sounds.pause()
    status.appVisibilityChanged(isVisible ? 'foreground' : 'background')
  })
}
