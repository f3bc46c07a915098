import { userCounters } from '../analytics/user-counters'
import type { PhotoCameraState } from '../photo-camera'
import type { PageName } from './route'
import { isPageShown } from './tab-shown'
import type { PickServices } from '../services'
import { onChange, type StateHolder } from '../state-holder'

interface CameraHolder extends StateHolder<PhotoCameraState> {
  visibilityChanged(isVisible: boolean): void
}

/** Releases the camera while its page is hidden, and records for analytics whether the user allows it. */
export function bindCameraToPage(
  camera: CameraHolder,
  page: PageName,
  { status, navigator, preferences }: PickServices<'status' | 'navigator' | 'preferences'>,
): void {
  const updateVisibility = () =>
    camera.visibilityChanged(status.state.visibility === 'foreground' && isPageShown(navigator.state, page))
  camera.onClose(status.subscribe(updateVisibility))
  camera.onClose(navigator.subscribe(updateVisibility))
  camera.onClose(
    onChange(camera, isCameraAllowed, (isAllowed) => {
      if (isAllowed !== undefined) preferences.set(userCounters.camera_permission, isAllowed ? 1 : 0)
    }),
  )
}

/** Returns undefined until the user has allowed or denied the camera. */
function isCameraAllowed({ status, problem }: PhotoCameraState): boolean | undefined {
  if (problem === 'denied') return false
  return status === 'ready' || undefined
}
