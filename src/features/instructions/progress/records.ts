import { isEqual } from '../../../core/is-equal'
import type { PickedBrick } from '../../../core/models/parts-availability'

/** Identifies a part on a page of an idea. */
export interface PartLocation {
  readonly ideaId: string
  readonly pageIndex: number
  /** Part number in the instructions. A replacement brick has a different number. */
  readonly partKey: string
}

/** A brick that the user has taken in place of a missing part. */
interface ReplacementBrick {
  /** Id of this single brick. All bricks of the same shape share the `partNum`. */
  readonly id: string
  readonly partNum: string
}

export interface PagePartProgress {
  /** Ids of the bricks that the user has taken for this part. */
  readonly picked: readonly string[]
  readonly replaced: readonly ReplacementBrick[]
}

interface PageProgress {
  /** Bricks taken for each part of the page, by part number in the instructions. */
  readonly parts: Readonly<Record<string, PagePartProgress>>
}

/** The page that the user has viewed last. */
export interface LastViewedPage {
  readonly page: number
  /** When the user opened the page, in ISO 8601. */
  readonly at: string
  /** Whether this page has been reported to the server. */
  readonly isSent: boolean
}

export interface IdeaProgress {
  readonly ideaId: string
  readonly pages: readonly PageProgress[]
}

/** Everything that one user has built on this phone, stored as one record. */
export interface UserIdeasProgress {
  readonly userId: string
  readonly ideas: Readonly<Record<string, IdeaProgress>>
  /** Last viewed pages by idea id. */
  readonly leftPages: Readonly<Record<string, LastViewedPage>>
}

/** Returns everything from both records. If both contain an idea, the one in `newer` counts. */
export function mergeProgress(
  older: UserIdeasProgress | undefined,
  newer: Omit<UserIdeasProgress, 'userId'> | undefined,
  userId: string,
): UserIdeasProgress {
  return {
    userId,
    ideas: { ...older?.ideas, ...newer?.ideas },
    leftPages: { ...older?.leftPages, ...newer?.leftPages },
  }
}

/** Adds empty pages if the instructions have become longer. */
export function withPages({ ideaId, pages }: IdeaProgress, pageCount: number): IdeaProgress {
  const newPages = Array.from({ length: Math.max(0, pageCount - pages.length) }, () => ({ parts: {} }))
  return { ideaId, pages: [...pages, ...newPages] }
}

/** Returns the bricks that were taken for an idea, without those that replace missing parts. */
export function pickedBricks(progress: IdeaProgress | null): readonly PickedBrick[] {
  const parts = progress?.pages.flatMap((page) => Object.entries(page.parts)) ?? []
  return parts.flatMap(([partNum, { picked }]) => picked.map((partId) => ({ partId, partNum })))
}

/** Returns the ids of all bricks that were taken for an idea. */
export function takenBrickIds({ pages }: IdeaProgress): string[] {
  return pages.flatMap(({ parts }) =>
    Object.values(parts).flatMap(({ picked, replaced }) => [...picked, ...replaced.map(({ id }) => id)]),
  )
}

/** Removes bricks, and parts for which no brick is left. `except`: a part that keeps its bricks. */
export function withoutBricks(
  progress: IdeaProgress,
  ids: ReadonlySet<string>,
  except?: PartLocation,
): IdeaProgress {
  const { ideaId } = progress
  const pages = progress.pages.map(({ parts }, pageIndex) => ({
    parts: Object.fromEntries(
      Object.entries(parts).flatMap(([partKey, { picked, replaced }]) => {
        if (isEqual(except, { ideaId, pageIndex, partKey })) return [[partKey, { picked, replaced }]]
        const part = {
          picked: picked.filter((id) => !ids.has(id)),
          replaced: replaced.filter(({ id }) => !ids.has(id)),
        }
        return part.picked.length + part.replaced.length ? [[partKey, part]] : []
      }),
    ),
  }))
  return { ...progress, pages }
}

const noBricks: PagePartProgress = { picked: [], replaced: [] }

/** Changes the progress of one part on one page. If `change` returns undefined, the part is removed. */
export function withPart(
  progress: IdeaProgress,
  pageIndex: number,
  partKey: string,
  change: (part: PagePartProgress) => PagePartProgress | undefined,
): IdeaProgress {
  const page = progress.pages[pageIndex]
  if (!page) throw new RangeError(`Page index ${pageIndex} out of range [0, ${progress.pages.length})`)
  const { [partKey]: before = noBricks, ...others } = page.parts
  const part = change(before)
  const parts = part ? { ...others, [partKey]: part } : others
  return { ...progress, pages: progress.pages.with(pageIndex, { parts }) }
}

/** Adds the entry, or replaces the same one, if `add` is true. Otherwise removes it. */
export function toggleEntry<Entry>(
  list: readonly Entry[],
  entry: Entry,
  isSame: (other: Entry) => boolean,
  add: boolean,
): readonly Entry[] {
  const rest = list.filter((other) => !isSame(other))
  return add ? [...rest, entry] : rest
}
