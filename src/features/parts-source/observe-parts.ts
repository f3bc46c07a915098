import { isEqual } from '../../core/is-equal'
import type { ScanMode } from '../../core/models/scan-mode'
import type { UserPartsInfo } from '../../core/models/user-parts-info'
import type { PickServices } from '../../core/services'
import type { UserPartsDataState } from './user-parts-bloc'

interface PartsObserver {
  /**
   * Called before any bricks are known, and again after the user has signed in or out. Nothing of the
   * previous user may stay visible.
   */
  reset(): void
  /**
   * Called after the first load, and when another source or a new quick-play scan is used. The previous
   * results have to disappear immediately.
   */
  restart(source: ScanMode | null): void
  /**
   * Called when bricks of the same source have changed. The previous results may stay until the new ones
   * arrive.
   */
  refresh(): void
}

/**
 * Notifies a view that depends on the user's bricks, such as a list of matching ideas, when it has to reload.
 * `sourceOf`: the source to observe, by default the one that ideas are matched against. Returns the
 * unsubscribe function.
 */
export function observeParts(
  { events, userParts }: PickServices<'events' | 'userParts'>,
  { reset, restart, refresh }: PartsObserver,
  sourceOf: (state: UserPartsDataState) => ScanMode | null = ({ selectedSource }) => selectedSource,
): () => void {
  /**
   * The observed source and, for quick play, the date of the scan, because a new scan counts as another
   * source.
   */
  let currentKey: string | undefined
  /** The user's bricks when `PartsChanged` was sent; undefined once the change has been handled. */
  let dataAtEvent: UserPartsInfo | undefined

  const notifyObserver = () => {
    const { status, isLoaded, data } = userParts.state
    const source = sourceOf(userParts.state)
    if (status === 'initial') {
      currentKey = undefined
      reset()
    }
    if (!isLoaded) return
    const key = `${source} ${source === 'single' ? data.scanDate?.getTime() : ''}`
    const isOther = key !== currentKey
    if (!isOther && status !== 'success') return
    // `PartsChanged` may be sent after the changed bricks have loaded. They are then equal to `dataAtEvent`,
    // so equal data counts as a change too.
    const isChanged =
      dataAtEvent && source && (isEqual(data, dataAtEvent) || !isEqual(data[source], dataAtEvent[source]))
    currentKey = key
    dataAtEvent = undefined
    if (isOther) restart(source)
    else if (isChanged) refresh()
  }
  notifyObserver()
  const unsubscribers = [
    userParts.subscribe(notifyObserver),
    events.on('PartsChanged', ({ pile }) => {
      if (!pile) dataAtEvent ??= userParts.state.data
    }),
  ]
  return () => unsubscribers.forEach((unsubscribe) => unsubscribe())
}
