import type { CatalogPart } from './catalog-part'
import type { PilePart } from './pile-part'

/** What a brick is, whatever its colour and wherever it lies. */
export type PartShape = Pick<
  PilePart,
  'partNum' | 'partName' | 'partImage' | 'partSize' | 'partCategory' | 'partGroup'
>

export function shapeOf(part: CatalogPart): PartShape {
  return {
    partNum: part.partNumber,
    partName: part.name,
    partImage: part.imageUrl,
    partSize: part.size,
    partCategory: part.categoryName,
    partGroup: part.categoryGroup,
  }
}

/** Of a brick that the user can't name either. */
export const unknownShape: PartShape = {
  partNum: 'Unknown',
  partName: '',
  partImage: '',
  partSize: '',
  partCategory: '',
  partGroup: '',
}

/** Nobody has named it yet, or nobody can. */
export function isUnknown({ partNum }: PartShape): boolean {
  return partNum === 'Unknown' || partNum === 'Unrecognized'
}
