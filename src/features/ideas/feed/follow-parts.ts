import { isEqual } from '../../../core/is-equal'
import type { ScanMode } from '../../../core/models/scan-mode'
import type { UserPartsInfo } from '../../../core/models/user-parts-info'
import type { Use } from '../../../core/services'

interface Follower {
  /** Another user comes, and nothing of the one before may stay. */
  forget(): void
  /** These are other parts: another source, or another scan. */
  begin(source: ScanMode | null): void
  /** The same scan, sets or pockets hold other bricks than before. */
  refresh(): void
}

/** Tells a feed what becomes of the parts that its ideas are matched against; gives the function that ends it. */
export function followParts(
  { events, userParts }: Use<'events' | 'userParts'>,
  { forget, begin, refresh }: Follower,
): () => void {
  /** The scan, sets or pockets that the feed has begun with. */
  let begunWith: string | undefined
  /** What the user had before it changed, until it is known what has become of it. */
  let before: UserPartsInfo | undefined

  const follow = () => {
    const { status, selectedSource: source, data } = userParts.state
    if (status === 'initial') {
      begunWith = undefined
      forget()
    }
    if (status !== 'success') return
    const parts = `${source} ${source === 'single' ? data.scanDate?.getTime() : ''}`
    if (parts !== begunWith) begin(source)
    else if (before && isOther(data, before, source)) refresh()
    begunWith = parts
    before = undefined
  }
  follow()
  const ends = [
    userParts.subscribe(follow),
    events.on('PartsChanged', () => (before ??= userParts.state.data)),
  ]
  return () => ends.forEach((end) => end())
}

/** Whether a source may hold other parts. A change that only others show leaves the feed at its place. */
function isOther(now: UserPartsInfo, before: UserPartsInfo, source: ScanMode | null): boolean {
  return source !== null && (isEqual(now, before) || !isEqual(now[source], before[source]))
}
