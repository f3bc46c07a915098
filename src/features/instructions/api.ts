import { type Api, ApiError } from '../../core/api/api'
import type { ImageBodyFragment } from '../../core/api/types.generated'
import { type CatalogPart, toCatalogPart } from '../../core/models/catalog-part'
import type { IdeaSummary } from '../../core/models/idea'
import type { PilePart } from '../../core/models/pile-part'
import type { ScanMode } from '../../core/models/scan-mode'
// The documents only.
import { GetPocketInstructionPage } from '../ideas/operations.generated'
import { UserPartsData } from '../parts-source/operations.generated'

export interface Picture {
  readonly imageUrl: string
  readonly width: number
  readonly height: number
}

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

/** In pixels: a page fills the screen, the photo is looked at closely. */
const width = 1125
const photoWidth = 2048
/** All at once. */
const mostPages = 999
const usualSide = 1200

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

/** The photo of the user's pile. */
export async function fetchScanPhoto(api: Api): Promise<Picture | null> {
  const { user_parts_data: data } = await api.request(UserPartsData, { width: photoWidth })
  const photo = toPicture(data?.current_scan?.media?.main_image)
  return photo.imageUrl ? photo : null
}

function toPicture(image: ImageBodyFragment | null | undefined): Picture {
  return { imageUrl: image?.url ?? '', width: image?.width || usualSide, height: image?.height || usualSide }
}
