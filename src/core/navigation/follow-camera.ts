import type { PageName } from './route'
import { shownPage } from './stacks'
import type { Use } from '../services'
import type { StateHolder } from '../state-holder'

interface CameraUser extends StateHolder<object> {
  seenChanged(isSeen: boolean): void
}

/** A page has the camera only while somebody looks at it. */
export function followCamera(
  camera: CameraUser,
  page: PageName,
  { status, navigator }: Use<'status' | 'navigator'>,
): void {
  const look = () =>
    camera.seenChanged(
      status.state.visibility === 'foreground' && shownPage(navigator.state).place.name === page,
    )
  camera.onClose(status.subscribe(look))
  camera.onClose(navigator.subscribe(look))
}
