import { describe, expect, it } from 'vitest'
import type { Box } from '../../../core/models/brick'
import { sortInReadingOrder } from './api'
import { boxOverlapPercent, checkScanQuality, defaultLimits, readScanQualityLimits } from './scan-quality'

const box = (left: number, top: number, right: number, bottom: number): Box => ({ left, top, right, bottom })
const sideBySide = (count: number) => Array.from({ length: count }, (_, index) => box(index, 0, index + 1, 1))
const flat = { x: 0, y: 0, z: 9.81 }

describe('the quality of a shot', () => {
  it.each([
    ['enough parts, held level', 'single', 10, flat, []],
    ['too few parts', 'single', 9, flat, ['isPartsCountOk']],
    ['as many parts as allowed', 'single', 5000, flat, []],
    ['too many parts', 'single', 5001, flat, ['isPartsCountOk']],
    ['enough for quick play, too few for a pocket', 'multiscan', 19, flat, ['isPartsCountOk']],
    ['held upright', 'single', 10, { x: 0, y: 9.81, z: 0 }, ['isAngleOk']],
    ['tilted to the side', 'single', 10, { x: 6, y: 0, z: 7 }, ['isAngleOk']],
    ['held at an unknown angle', 'single', 10, null, []],
  ] as const)('%s', (_, mode, count, tilt, failed) => {
    const quality = checkScanQuality({ mode, boxes: sideBySide(count), tilt, duration: 1 }, defaultLimits)
    const checks = ['isAngleOk', 'isOverlapOk', 'isPartsCountOk'] as const
    expect(checks.filter((check) => !quality[check])).toEqual(failed)
    expect(quality.isGood).toBe(failed.length === 0)
  })

  it('adds up how much each pair of boxes overlaps', () => {
    expect(boxOverlapPercent([box(1, 1, 3, 3), box(0, 0, 2, 2)])).toBe(12.5)
    expect(boxOverlapPercent(sideBySide(3))).toBe(0)
    expect(boxOverlapPercent(Array.from({ length: 4 }, () => box(0, 0, 1, 1)))).toBe(150)
    expect(boxOverlapPercent([])).toBe(0)
    expect(boxOverlapPercent([box(0, 0, 0, 0)])).toBe(0)
  })

  it.each([
    ['', {}],
    ['{"multi_scan_parts_count": {"max": 300}}', { multi: { partsCount: { min: 20, max: 300 } } }],
    ['{"single_scan_angle": {"min": "x"}, "single_scan_overlap": {"max": 1}}', {}],
    ['[not json', {}],
  ])('uses the valid limits from the server: %s', async (json_config, change) => {
    const api = { request: async () => ({ json_config }) } as never
    const { single, multi } = { single: {}, multi: {}, ...change }
    expect(await readScanQualityLimits(api)).toEqual({
      single: { ...defaultLimits.single, ...single },
      multi: { ...defaultLimits.multi, ...multi },
    })
  })
})

it('sorts parts row by row, from left to right', () => {
  const positions = [
    [0.05, 0.5],
    [0.12, 0.1],
    [0.09, 0.2],
  ] as const
  const parts = positions.map(([top, left]) => ({ boundingBox: box(left, top, 1, 1) }))
  const sorted = sortInReadingOrder(parts as never).map(({ boundingBox }) => boundingBox.left)
  expect(sorted).toEqual([0.2, 0.5, 0.1])
})
