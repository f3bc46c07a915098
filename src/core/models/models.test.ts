import { expect, it } from 'vitest'
import type { BuildableBodyFragment, GetPocketIdeaQuery, PomPartFragment } from '../api/types.generated'
import { colorFromHex } from './color'
import { toIdeaItem, toIdeaSummary } from './idea'
import { partsMatchLevel, partsMatchPercent } from './parts-match'
import { toBricks } from './brick'
import { toScanSummary } from './scan-summary'
import { toUserPartsInfo } from './user-parts-info'

it.each([
  [0, 5, 0, 0],
  [10, 0, 0, 0],
  [10, 1, 1, 10],
  [10, 3, 2, 30],
  [10, 5, 3, 50],
  [10, 7, 4, 70],
  [10, 9, 4, 90],
  [1000, 999, 4, 100],
  [10, 10, 5, 100],
  [10, 12, 5, 100],
])('of %i parts the user has %i: level %i, %i %%', (partCount, userPartCount, level, percent) => {
  expect(partsMatchLevel(partCount, userPartCount)).toBe(level)
  expect(partsMatchPercent(partCount, userPartCount)).toBe(percent)
})

it.each([
  ['#1A2b3C', '#1A2b3C'],
  ['801A2B3C', '#1A2B3C80'],
  ['#12345', '#1975D6'],
  ['red', '#1975D6'],
  ['', '#1975D6'],
])('reads the colour %j as %s', (text, color) => {
  expect(colorFromHex(text)).toBe(color)
})

it('counts a found part as available, and fills in what the server leaves out', () => {
  const part = {
    part_id: '7',
    color: [12, null, 200],
    suggested_classes: ['3001', null, '3002'],
    bbox: { top: 0.1, left: 0.2, right: 0.3 },
  } as PomPartFragment
  expect(toBricks([null, part])).toMatchObject([
    {
      partId: '7',
      isAvailable: true,
      color: [12, 0, 200],
      suggest: ['3001', '3002'],
      boundingBox: { left: 0.2, top: 0.1, right: 0.3, bottom: 0 },
      crop: { left: 0, top: 0, right: 0, bottom: 0 },
      partGroup: '',
    },
  ])
})

const buildable = (id: string, type: string) =>
  ({
    __typename: 'POMSet',
    id,
    type,
    name: id,
    media: { main_image: { url: `/${id}.webp` } },
  }) as BuildableBodyFragment

it.each([
  ['pom_item', 'item'],
  ['pom_moc', 'moc'],
  ['pom_set', 'legoSet'],
  ['POM_SET', 'unknown'],
])('knows the kind %s', (type, kind) => {
  expect(toIdeaItem(buildable('duck', type))).toMatchObject({
    id: 'duck',
    kind,
    imageUrl: '/duck.webp',
    partCount: 0,
  })
})

it('does not list a set among its own builds, and treats the parent of a build as a set', () => {
  type Buildable = NonNullable<GetPocketIdeaQuery['pom_buildable']>
  const set = {
    ...buildable('zoo', 'pom_set'),
    set_num: '77',
    child_buildables: [buildable('zoo', 'pom_set'), null, buildable('ape', 'pom_item')],
  } as Buildable
  expect(toIdeaSummary(set, 3)).toMatchObject({
    userPartCount: 3,
    children: [{ id: 'ape' }],
    set: { number: '77', userCount: 0 },
    imageUrls: ['/zoo.webp'],
  })
  const item = {
    ...buildable('ape', 'pom_item'),
    __typename: 'POMItem',
    parent_buildable: buildable('zoo', 'pom_moc'),
  } as Buildable
  expect(toIdeaSummary(item)).toMatchObject({ parent: { id: 'zoo', kind: 'legoSet' }, set: null })
})

it('shows previews of scans, not whole photos', () => {
  const media = { main_image: { url: '/photo' }, image_preview: { url: '/small' } }
  const data = { current_scan: { brick_count: 9, media }, multiscan: { items: [{ media }] } }
  const { single, multiscan } = toUserPartsInfo(data as Parameters<typeof toUserPartsInfo>[0])
  expect([...single.items, ...multiscan.items].map(({ imageUrl }) => imageUrl)).toEqual(['/small', '/small'])
})

it('never counts more verified bricks than there are', () => {
  const scan = { scan_id: '1', total_parts: 10, verified_part_count: 12 } as Parameters<
    typeof toScanSummary
  >[0]
  expect(toScanSummary(scan).verifiedParts).toBe(10)
  const pockets = { total_brick_count: 20, verified_part_count: 30 }
  const data = { multiscan: pockets } as Parameters<typeof toUserPartsInfo>[0]
  expect(toUserPartsInfo(data)).toMatchObject({
    verifiedBrickCount: 20,
    single: { brickCount: 0, items: [] },
  })
})
