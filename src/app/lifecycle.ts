import type { PickServices } from '../core/services'

/** What runs by itself rests while the app is not seen. Cameras follow `status.visibility`. */
export function watchLifecycle({ sounds, status }: PickServices<'sounds' | 'status'>): void {
  document.addEventListener('visibilitychange', () => {
    const isVisible = document.visibilityState === 'visible'
    if (isVisible) sounds.resume()
    else sounds.pause()
    status.appVisibilityChanged(isVisible ? 'foreground' : 'background')
  })
}
