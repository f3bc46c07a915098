import { type Api, ApiError } from '../../core/api/api'
import { type CatalogPart, toCatalogPart } from '../../core/models/catalog-part'
import type { IdeaSummary } from '../../core/models/idea'
import { type Picture, toPicture } from '../../core/models/image'
import { GetPocketInstructionPage } from '../ideas'

export interface InstructionPage extends Picture {
  readonly parts: readonly CatalogPart[]
}

interface Instructions {
  /** Where the user left, counted from 0. */
  readonly currentPage: number
  readonly pages: readonly InstructionPage[]
}

/** Enough to build an idea without the server. The bricks for it may be others by then. */
export interface OfflineInstructions {
  readonly idea: IdeaSummary
  readonly pages: readonly InstructionPage[]
  /** In which names are told. */
  readonly language: string
}

/** In pixels: a page fills the screen. */
const pageWidthPx = 1125
/** All at once. */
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
