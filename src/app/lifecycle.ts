import type { AppStatusBloc } from '../core/settings/app-status-bloc'
import type { SoundFeedbackService } from '../platform/sound-feedback'

interface LifecycleServices {
  readonly sounds: SoundFeedbackService
  readonly status: AppStatusBloc
}

/** What runs by itself rests while the app is not seen. Cameras follow `status.visibility`. */
export function followLifecycle({ sounds, status }: LifecycleServices): void {
  document.addEventListener('visibilitychange', () => {
    const isSeen = document.visibilityState === 'visible'
    if (isSeen) sounds.resume()
    else sounds.pause()
    status.appVisibilityChanged(isSeen ? 'foreground' : 'background')
  })
}
