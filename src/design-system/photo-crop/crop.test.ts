import { expect, test } from 'vitest'
import type { Box } from '../../core/models/brick'
import { boxInCrop, squareCrop, expandCrop } from './crop'

const edges = (left: number, top: number, right: number, bottom: number): Box => ({
  left,
  top,
  right,
  bottom,
})

test.each([
  ['widens a tall box', edges(0.4, 0.2, 0.5, 0.6), edges(230, 180, 670, 620)],
  ['heightens a wide box', edges(0.2, 0.4, 0.6, 0.5), edges(180, 230, 620, 670)],
  ['only adds padding to a square box', edges(0.3, 0.3, 0.5, 0.5), edges(280, 280, 520, 520)],
  ['stops at the edge of the photo', edges(0, 0.9, 0.2, 1), edges(0, 830, 220, 1000)],
])('a square crop %s', (_, box, crop) => {
  expect(squareCrop(box, 1000, 1000)).toEqual(crop)
})

test.each([
  ['in the middle of the photo', edges(500, 600, 700, 800), edges(200, 300, 1000, 1100)],
  ['at the left edge', edges(50, 600, 250, 800), edges(0, 300, 800, 1100)],
  ['at the bottom right edge', edges(1500, 2100, 1700, 2300), edges(1000, 1600, 1800, 2400)],
])('an expanded crop keeps its size %s', (_, crop, wider) => {
  expect(expandCrop(crop, 300, 1800, 2400)).toEqual(wider)
})

test('finds the position of a box within its crop', () => {
  const box = edges(0.25, 0.25, 0.5, 0.5)
  expect(boxInCrop(box, edges(200, 200, 600, 700), 1000, 1000)).toEqual(edges(0.125, 0.1, 0.75, 0.6))
})
