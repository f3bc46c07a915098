import type { PomBoxFragment, PomPartFragment } from '../api/types.generated'
import { imageUrlOf } from './image'

export interface Box {
  readonly left: number
  readonly top: number
  readonly right: number
  readonly bottom: number
}

export function areaOf({ left, top, right, bottom }: Box): number {
  return (right - left) * (bottom - top)
}

/** One brick in the photo of a scan. */
export interface Brick {
  readonly partId: string
  readonly scanId: string
  /** Position in the photo, as fractions of its width and height. */
  readonly boundingBox: Box
  /** Section of the photo that shows this brick, in pixels. */
  readonly crop: Box
  /** Part number; "Unrecognized" or "Unknown" if the brick has none. */
  readonly partNum: string
  readonly partName: string
  readonly partImage: string
  readonly partSize: string
  readonly partCategory: string
  readonly partGroup: string
  readonly score: number
  /** False if the user has removed the brick from the scan. */
  readonly isAvailable: boolean
  readonly colorName: string
  /** Red, green and blue; empty if unknown. */
  readonly color: readonly number[]
  readonly isTransparent: boolean
  /** Numbers of other parts that the brick may be, the most likely first. */
  readonly suggest: readonly string[]
}

export function toBrick(part: PomPartFragment): Brick {
  return {
    partId: part.part_id ?? '',
    scanId: part.scan_id ?? '',
    boundingBox: toBox(part.bbox),
    crop: toBox(part.crop),
    partNum: part.part_num ?? '',
    partName: part.part?.name ?? '',
    partImage: imageUrlOf(part.part?.media),
    partSize: part.part?.pin_size ?? '',
    partCategory: part.part?.category?.name ?? '',
    partGroup: part.part?.category?.group ?? '',
    score: part.score ?? 0,
    isAvailable: part.is_available ?? true,
    colorName: part.color_name ?? '',
    color: (part.color ?? []).map((value) => value ?? 0),
    isTransparent: part.is_transparent ?? false,
    suggest: (part.suggested_classes ?? []).flatMap((partNum) => partNum ?? []),
  }
}

export function toBricks(parts: readonly (PomPartFragment | null)[] | null | undefined): Brick[] {
  return (parts ?? []).flatMap((part) => (part ? toBrick(part) : []))
}

function toBox(box: PomBoxFragment | null): Box {
  return { left: box?.left ?? 0, top: box?.top ?? 0, right: box?.right ?? 0, bottom: box?.bottom ?? 0 }
}
