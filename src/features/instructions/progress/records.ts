import { isEqual } from '../../../core/is-equal'

/** A place in one user's instructions. */
export interface PartLocation {
  readonly ideaId: string
  readonly pageIndex: number
  /** The number of the part that is collected. */
  readonly partKey: string
}

/** A piece of the user's that takes the place of a part which is missing. */
interface ReplacedPart {
  /** Of the piece in its pile. */
  readonly id: string
  readonly partNum: string
}

export interface PagePartProgress {
  /** The user's pieces that were taken for the part, by their ids. */
  readonly picked: readonly string[]
  readonly replaced: readonly ReplacedPart[]
}

interface PageProgress {
  /** By the number of the part that is collected. */
  readonly parts: Readonly<Record<string, PagePartProgress>>
}

/** The page on which the user was last. */
export interface LastViewedPage {
  readonly page: number
  readonly at: string
  /** The server knows it too. */
  readonly isSent: boolean
}

export interface IdeaProgress {
  readonly ideaId: string
  readonly pages: readonly PageProgress[]
}

/** All that one user has built on this phone; stored as one record. */
export interface UserIdeasProgress {
  readonly userId: string
  readonly ideas: Readonly<Record<string, IdeaProgress>>
  /** By the id of the idea. */
  readonly leftPages: Readonly<Record<string, LastViewedPage>>
}

/** A longer edition of the instructions keeps what was noted for the shorter one. */
export function withPages({ ideaId, pages }: IdeaProgress, pageCount: number): IdeaProgress {
  const newPages = Array.from({ length: Math.max(0, pageCount - pages.length) }, () => ({ parts: {} }))
  return { ideaId, pages: [...pages, ...newPages] }
}

/** The user's pieces that were taken for any of the pages. */
export function takenPieceIds({ pages }: IdeaProgress): string[] {
  return pages.flatMap(({ parts }) =>
    Object.values(parts).flatMap(({ picked, replaced }) => [...picked, ...replaced.map(({ id }) => id)]),
  )
}

/** Forgets some of them, with the parts for which there is none left. What is noted for one place may stay. */
export function withoutPieces(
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

const noPieces: PagePartProgress = { picked: [], replaced: [] }

/** Changes what is noted for one part of one page. */
export function withPart(
  progress: IdeaProgress,
  pageIndex: number,
  partKey: string,
  change: (part: PagePartProgress) => PagePartProgress | undefined,
): IdeaProgress {
  const page = progress.pages[pageIndex]
  if (!page) throw new RangeError(`Page index ${pageIndex} out of range [0, ${progress.pages.length})`)
  const { [partKey]: before = noPieces, ...others } = page.parts
  const part = change(before)
  const parts = part ? { ...others, [partKey]: part } : others
  return { ...progress, pages: progress.pages.with(pageIndex, { parts }) }
}

/** Takes an entry off the list, or adds it when it may. */
export function toggleEntry<Entry>(
  list: readonly Entry[],
  entry: Entry,
  isSame: (other: Entry) => boolean,
  add: boolean,
): readonly Entry[] {
  const rest = list.filter((other) => !isSame(other))
  return rest.length < list.length || !add ? rest : [...list, entry]
}
