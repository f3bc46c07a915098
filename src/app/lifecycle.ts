import type { PickServices } from '../core/services'

/** What runs by itself rests while the app is not seen. Cameras follow `status.visibility`. */
export function watchLifecycle({ sounds, status }: PickServices<'sounds' | 'status'>): void {
  document.addEventListener('visibilitychange', () => {
    const isSeen = document.visibilityState === 'visible'
    if (isSeen) sounds.resume()
    else sounds.pause()
    status.appVisibilityChanged(isSeen ? 'foreground' : 'background')
  })
}
