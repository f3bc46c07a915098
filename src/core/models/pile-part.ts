import type { PomBoxFragment, PomPartFragment } from '../api/types.generated'
import { imageUrlOf } from './image'

export interface Box {
  readonly left: number
  readonly top: number
  readonly right: number
  readonly bottom: number
}

/** One brick that was found in the photo of a pile. */
export interface PilePart {
  readonly partId: string
  readonly scanId: string
  /** In fractions of the photo. */
  readonly boundingBox: Box
  /** What a tile shows of the photo, in its pixels. */
  readonly crop: Box
  /** "Unrecognized" and "Unknown" stand for parts without a number. */
  readonly partNum: string
  readonly partName: string
  readonly partImage: string
  readonly partSize: string
  readonly partCategory: string
  readonly partGroup: string
  readonly score: number
  /** False once the user has taken it out of the pile. */
  readonly isAvailable: boolean
  readonly colorName: string
  /** Red, green and blue; empty when unknown. */
  readonly color: readonly number[]
  readonly isTransparent: boolean
  /** Other part numbers that it may be, best first. */
  readonly suggest: readonly string[]
}

export function toPilePart(found: PomPartFragment): PilePart {
  return {
    partId: found.part_id ?? '',
    scanId: found.scan_id ?? '',
    boundingBox: toBox(found.bbox),
    crop: toBox(found.crop),
    partNum: found.part_num ?? '',
    partName: found.part?.name ?? '',
    partImage: imageUrlOf(found.part?.media),
    partSize: found.part?.pin_size ?? '',
    partCategory: found.part?.category?.name ?? '',
    partGroup: found.part?.category?.group ?? '',
    score: found.score ?? 0,
    isAvailable: found.is_available ?? true,
    colorName: found.color_name ?? '',
    color: (found.color ?? []).map((value) => value ?? 0),
    isTransparent: found.is_transparent ?? false,
    suggest: (found.suggested_classes ?? []).flatMap((partNum) => partNum ?? []),
  }
}

export function toPileParts(found: readonly (PomPartFragment | null)[] | null | undefined): PilePart[] {
  return (found ?? []).flatMap((part) => (part ? toPilePart(part) : []))
}

function toBox(box: PomBoxFragment | null): Box {
  return { left: box?.left ?? 0, top: box?.top ?? 0, right: box?.right ?? 0, bottom: box?.bottom ?? 0 }
}
