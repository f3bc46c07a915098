import { isEqual } from '../../core/is-equal'
import type { ScanMode } from '../../core/models/scan-mode'
import type { UserPartsInfo } from '../../core/models/user-parts-info'
import type { PickServices } from '../../core/services'
import type { UserPartsDataState } from './user-parts-bloc'

interface PartsObserver {
  /** Another user comes, and nothing of the one before may stay. */
  reset(): void
  /** These are other parts: another source, or another scan. What is shown makes way at once. */
  restart(source: ScanMode | null): void
  /** The same scan, sets or pockets hold other bricks than before. */
  refresh(): void
}

/**
 * Tells whoever shows what can be built what becomes of the parts that it was asked for; gives the function that ends
 * it. `of`: where those lie, when it isn't where the ideas have theirs from.
 */
export function observeParts(
  { events, userParts }: PickServices<'events' | 'userParts'>,
  { reset, restart, refresh }: PartsObserver,
  sourceOf: (state: UserPartsDataState) => ScanMode | null = ({ selectedSource }) => selectedSource,
): () => void {
  /** The scan, sets or pockets that are followed. */
  let currentKey: string | undefined
  /** What the user had before it changed, until it is known what has become of it. */
  let dataBeforeChange: UserPartsInfo | undefined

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
    // Equal ones had come already when their change was announced.
    const isChanged =
      dataBeforeChange &&
      source &&
      (isEqual(data, dataBeforeChange) || !isEqual(data[source], dataBeforeChange[source]))
    currentKey = key
    dataBeforeChange = undefined
    if (isOther) restart(source)
    else if (isChanged) refresh()
  }
  notifyObserver()
  const unsubscribers = [
    userParts.subscribe(notifyObserver),
    events.on('PartsChanged', ({ pile }) => {
      if (!pile) dataBeforeChange ??= userParts.state.data
    }),
  ]
  return () => unsubscribers.forEach((unsubscribe) => unsubscribe())
}
