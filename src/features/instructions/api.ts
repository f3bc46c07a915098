import { type Api, ApiError } from '../../core/api/api'
import { type CatalogPart, toCatalogPart } from '../../core/models/catalog-part'
import type { IdeaSummary } from '../../core/models/idea'
import { type Picture, toPicture } from '../../core/models/image'
import { GetPocketInstructionPage } from '../ideas'

export interface InstructionPage extends Picture {
  readonly parts: readonly CatalogPart[]
}

interface Instructions {
  /** Index of the last viewed page, as far as the server knows it. */
  readonly currentPage: number
  readonly pages: readonly InstructionPage[]
}

/**
 * Everything that is needed to build an idea offline. The user's bricks are left out, because they may change
 * after the instructions were cached.
 */
export interface OfflineInstructions {
  readonly idea: IdeaSummary
  readonly pages: readonly InstructionPage[]
  /** Language of the names in `idea` and `pages`. */
  readonly language: string
}

/** Wide enough for a page that fills the screen. */
const pageWidthPx = 1125
/** Enough to load all pages with one request. */
const maxPages = 999

export async function fetchInstructions(api: Api, ideaId: string): Promise<Instructions> {
  const { pom_buildable_instruction: instructions } = await api.request(GetPocketInstructionPage, {
    itemId: ideaId,
    first: maxPages,
    width: pageWidthPx,
  })
  const pages = (instructions?.pages?.edges ?? []).flatMap((edge) => {
    if (!edge?.node) return []
    const { media, parts } = edge.node
    return {
      ...toPicture(media?.main_image),
      parts: (parts ?? []).flatMap((part) => (part ? toCatalogPart(part) : [])),
    }
  })
  if (!pages.length) throw new ApiError('The idea has no instructions', 'refused')
  return { currentPage: Math.min(instructions?.current_page ?? 0, pages.length - 1), pages }
}
