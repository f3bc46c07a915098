import type { CatalogPart } from './catalog-part'
import type { Brick } from './brick'

/** The part that a brick is, regardless of its colour and position. `score`: how certain that is. */
export type PartShape = Pick<
  Brick,
  'partNum' | 'partName' | 'partImage' | 'partSize' | 'partCategory' | 'partGroup' | 'score'
>

/** Score of a part that the user has chosen: entirely certain. */
const userConfirmedScore = 1

export function shapeOf(part: CatalogPart): PartShape {
  return {
    partNum: part.partNumber,
    partName: part.name,
    partImage: part.imageUrl,
    partSize: part.size,
    partCategory: part.categoryName,
    partGroup: part.categoryGroup,
    score: userConfirmedScore,
  }
}

/** Shape of a brick that neither the recognition nor the user could identify. */
export const unknownShape: PartShape = {
  partNum: 'Unknown',
  partName: '',
  partImage: '',
  partSize: '',
  partCategory: '',
  partGroup: '',
  score: userConfirmedScore,
}

/** Whether the brick is still unidentified: neither the recognition nor the user has named it. */
export function isUnknown({ partNum }: Pick<Brick, 'partNum'>): boolean {
  return partNum === 'Unknown' || partNum === 'Unrecognized'
}
