import { type Api, ApiError } from '../../core/api/api'
import { type CatalogPart, toCatalogPart } from '../../core/models/catalog-part'
import type { IdeaSummary } from '../../core/models/idea'
import { type Picture, toPicture } from '../../core/models/image'
import type { PilePart } from '../../core/models/pile-part'
import type { ScanMode } from '../../core/models/scan-mode'
// The document only.
import { GetPocketInstructionPage } from '../ideas/idea-page/operations.generated'

export interface InstructionPage extends Picture {
  readonly parts: readonly CatalogPart[]
}

export interface Instructions {
  /** Where the user left, counted from 0. */
  readonly currentPage: number
  readonly pages: readonly InstructionPage[]
}

/** All that it takes to build an idea: enough to go on without the server. */
export interface Build {
  readonly idea: IdeaSummary
  readonly pages: readonly InstructionPage[]
  readonly partsSource: ScanMode | null
  readonly userParts: readonly PilePart[] | null
  /** The photo in which they lie, if there is one. */
  readonly scanPhoto: Picture | null
}

/** In pixels: a page fills the screen. */
const width = 1125
/** All at once. */
const mostPages = 999

export async function fetchInstructions(api: Api, ideaId: string): Promise<Instructions> {
  const { pom_buildable_instruction: instructions } = await api.request(GetPocketInstructionPage, {
    itemId: ideaId,
    first: mostPages,
    width,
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
