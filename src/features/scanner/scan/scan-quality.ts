import * as v from 'valibot'
import type { Api } from '../../../core/api/api'
import { getJsonConfig } from '../../../core/api/json-config'
import { areaOf, type Box } from '../../../core/models/brick'
import type { ScanMode } from '../../../core/models/scan-mode'
import type { AccelerometerReading } from '../../../platform/motion-sensor'

/** Quality of a photo: the better it is, the more reliable are the detected bricks. */
export interface ScanQuality {
  /** Whether all checks below have passed. */
  readonly isGood: boolean
  readonly isAngleOk: boolean
  readonly isOverlapOk: boolean
  readonly isPartsCountOk: boolean
  readonly hasTooFewParts: boolean
  /** Overlap of the boxes, as a percentage of their total area. */
  readonly overlapPercent: number
  /** Angles in degrees; null without a motion sensor. */
  readonly rollAngle: number | null
  readonly pitchAngle: number | null
  /** Whole seconds from the photo to the server's response. */
  readonly duration: number
}

export const initialScanQuality: ScanQuality = {
  isGood: false,
  isAngleOk: false,
  isOverlapOk: false,
  isPartsCountOk: false,
  hasTooFewParts: false,
  overlapPercent: 0,
  rollAngle: 0,
  pitchAngle: 0,
  duration: 0,
}

/** Range of good values, including `min` and `max`. */
interface ValueRange {
  readonly min: number
  readonly max: number
}

interface ModeLimits {
  readonly overlap: ValueRange
  readonly angle: ValueRange
  readonly partsCount: ValueRange
}

type ScanQualityLimits = Readonly<Record<'single' | 'multi', ModeLimits>>

export const defaultLimits: ScanQualityLimits = {
  single: {
    overlap: { min: 0, max: 70 },
    angle: { min: -20, max: 20 },
    partsCount: { min: 10, max: 5000 },
  },
  multi: { overlap: { min: 0, max: 40 }, angle: { min: -20, max: 20 }, partsCount: { min: 20, max: 250 } },
}

const rangeSchema = v.optional(
  v.objectWithRest({ min: v.optional(v.number()), max: v.optional(v.number()) }, v.number()),
  {},
)

const limitsSchema = v.object({
  single_scan_overlap: rangeSchema,
  single_scan_angle: rangeSchema,
  single_scan_parts_count: rangeSchema,
  multi_scan_overlap: rangeSchema,
  multi_scan_angle: rangeSchema,
  multi_scan_parts_count: rangeSchema,
})

/** Returns the server's limits, or the defaults if they can't be loaded. */
export async function readScanQualityLimits(api: Api): Promise<ScanQualityLimits> {
  const config = await getJsonConfig(api, 'bad_scan_config', limitsSchema).catch(() => null)
  if (!config) return defaultLimits
  const { single, multi } = defaultLimits
  return {
    single: {
      overlap: { ...single.overlap, ...config.single_scan_overlap },
      angle: { ...single.angle, ...config.single_scan_angle },
      partsCount: { ...single.partsCount, ...config.single_scan_parts_count },
    },
    multi: {
      overlap: { ...multi.overlap, ...config.multi_scan_overlap },
      angle: { ...multi.angle, ...config.multi_scan_angle },
      partsCount: { ...multi.partsCount, ...config.multi_scan_parts_count },
    },
  }
}

interface Shot {
  readonly mode: ScanMode
  readonly boxes: readonly Box[]
  /** How the phone was held; null if unknown. */
  readonly tilt: AccelerometerReading | null
  readonly duration: number
}

export function checkScanQuality(
  { mode, boxes, tilt, duration }: Shot,
  limits: ScanQualityLimits,
): ScanQuality {
  const { overlap, angle, partsCount } = limits[mode === 'single' ? 'single' : 'multi']
  const { rollAngle, pitchAngle } = tilt ? anglesOf(tilt) : { rollAngle: null, pitchAngle: null }
  const overlapPercent = boxOverlapPercent(boxes)
  const checks = {
    isAngleOk: [rollAngle, pitchAngle].every((value) => value === null || isWithin(angle, value)),
    isOverlapOk: isWithin(overlap, overlapPercent),
    isPartsCountOk: isWithin(partsCount, boxes.length),
  }
  return {
    ...checks,
    isGood: Object.values(checks).every(Boolean),
    hasTooFewParts: boxes.length < partsCount.min,
    overlapPercent,
    rollAngle,
    pitchAngle,
    duration,
  }
}

function isWithin({ min, max }: ValueRange, value: number): boolean {
  return min <= value && value <= max
}

/** Returns angles in degrees, both 0 if the phone lies flat. */
function anglesOf({ x, y, z }: AccelerometerReading): { rollAngle: number; pitchAngle: number } {
  const degrees = 180 / Math.PI
  return {
    rollAngle: round(Math.atan2(y, Math.hypot(x, z)) * degrees),
    pitchAngle: round(Math.atan2(-x, Math.hypot(y, z)) * degrees),
  }
}

/**
 * Returns how much the boxes overlap, as a percentage of the total area of all boxes. The overlaps of all
 * pairs are added up, so the result exceeds 100 if many boxes cover each other.
 */
export function boxOverlapPercent(boxes: readonly Box[]): number {
  const sorted = boxes.toSorted((a, b) => a.left - b.left)
  let totalArea = 0
  let overlapArea = 0
  for (const [index, box] of sorted.entries()) {
    totalArea += areaOf(box)
    // The boxes are sorted by their left edge, so the first one beyond this box ends the search.
    for (let next = index + 1; next < sorted.length && sorted[next]!.left < box.right; next++)
      overlapArea += sharedArea(box, sorted[next]!)
  }
  return totalArea > 0 ? round((overlapArea / totalArea) * 100) : 0
}

function sharedArea(a: Box, b: Box): number {
  const width = Math.min(a.right, b.right) - Math.max(a.left, b.left)
  const height = Math.min(a.bottom, b.bottom) - Math.max(a.top, b.top)
  return width > 0 && height > 0 ? width * height : 0
}

function round(value: number): number {
  return Math.round(value * 100) / 100
}
