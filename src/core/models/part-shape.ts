import type { CatalogPart } from './catalog-part'
import type { PilePart } from './pile-part'

/** What a brick is, whatever its colour and wherever it lies, and how sure that is. */
export type PartShape = Pick<
  PilePart,
  'partNum' | 'partName' | 'partImage' | 'partSize' | 'partCategory' | 'partGroup' | 'score'
>

/** What the user says goes. */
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

/** Of a brick that the user can't name either. */
export const unknownShape: PartShape = {
  partNum: 'Unknown',
  partName: '',
  partImage: '',
  partSize: '',
  partCategory: '',
  partGroup: '',
  score: userConfirmedScore,
}

/** Nobody has named it yet, or nobody can. */
export function isUnknown({ partNum }: Pick<PilePart, 'partNum'>): boolean {
  return partNum === 'Unknown' || partNum === 'Unrecognized'
}
