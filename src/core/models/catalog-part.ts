import type { PomFinderPartBodyFragment } from '../api/types.generated'
import { imageUrlOf } from './image'

/** Another colour in which an instruction page needs the same part. */
interface OtherColour {
  readonly colorName: string
  readonly imageUrl: string
}

/**
 * A part in the catalogue. `quantity`: how many of these bricks an idea needs or, in a list of the user's own
 * bricks, how many the user has.
 */
export interface CatalogPart {
  readonly partNumber: string
  readonly name: string
  readonly imageUrl: string
  /** In studs, such as "2 x 4". */
  readonly size: string
  /** Colour family in which an idea shows the part, such as "Reds". Any other colour will do too. */
  readonly colorName?: string
  /** Set if an instruction page needs the part in several colours. */
  readonly otherColours?: readonly OtherColour[]
  readonly categoryName: string
  readonly categoryGroup: string
  readonly quantity: number
  readonly userQuantity: number
}

/** Instruction pages return fewer fields of a part than the catalogue. */
type PartFragment = Pick<PomFinderPartBodyFragment, 'part_num' | 'quantity' | 'pin_size'> &
  Partial<Pick<PomFinderPartBodyFragment, 'name' | 'category' | 'user_quantity'>> & {
    readonly color_name?: string | null
    readonly other_colors?: readonly Pick<PartFragment, 'color_name' | 'media'>[] | null
    readonly media: Parameters<typeof imageUrlOf>[0]
  }

export function toCatalogPart(part: PartFragment): CatalogPart {
  const otherColours = part.other_colors ?? []
  return {
    partNumber: part.part_num,
    name: part.name ?? '',
    imageUrl: imageUrlOf(part.media),
    size: part.pin_size ?? '',
    ...(part.color_name && { colorName: part.color_name }),
    ...(otherColours.length > 0 && {
      otherColours: otherColours.map(({ color_name, media }) => ({
        colorName: color_name ?? '',
        imageUrl: imageUrlOf(media),
      })),
    }),
    categoryName: part.category?.name ?? '',
    categoryGroup: part.category?.group ?? '',
    quantity: part.quantity ?? 0,
    userQuantity: part.user_quantity ?? 0,
  }
}
