import { expect, test } from 'vitest'
import { countColours, filterBricks, type BrickFilter, applicableFilter } from './brick-filter'
import { brick } from './testing'

const bricks = [
  brick('red'),
  brick('clear red', { isTransparent: true }),
  brick('gone red', { isAvailable: false }),
  brick('clear blue', { colorName: 'Blues', isTransparent: true }),
  // The server may not know the colour of a brick.
  brick('no colour', { colorName: '' }),
]

test.each<[BrickFilter, ids: string[], colours: string[]]>([
  [
    { colour: '', transparency: 'any' },
    ['red', 'clear red', 'gone red', 'clear blue', 'no colour'],
    ['Reds 2', 'Blues 1', 'Blacks 1'],
  ],
  [{ colour: 'Reds', transparency: 'opaque' }, ['red', 'gone red'], ['Reds 1']],
  [{ colour: 'Blacks', transparency: 'any' }, ['no colour'], ['Blacks 1']],
])('the filter %j shows the same bricks that it counts', (filter, ids, colours) => {
  const shown = filterBricks(bricks, filter)
  expect(shown.map(({ partId }) => partId)).toEqual(ids)
  expect(countColours(shown, []).map(({ name, count }) => `${name} ${count}`)).toEqual(colours)
})

test.each<[string, BrickFilter, string[], BrickFilter]>([
  [
    'stays while some bricks match it',
    { colour: 'Reds', transparency: 'transparent' },
    ['red', 'clear red'],
    { colour: 'Reds', transparency: 'transparent' },
  ],
  [
    'drops a colour that no brick has any more',
    { colour: 'Blues', transparency: 'opaque' },
    ['red', 'clear blue'],
    { colour: '', transparency: 'opaque' },
  ],
  [
    'switches to the only kind of bricks that is left',
    { colour: 'Reds', transparency: 'transparent' },
    ['red'],
    { colour: 'Reds', transparency: 'opaque' },
  ],
  [
    'is reset if there are no bricks',
    { colour: 'Reds', transparency: 'opaque' },
    [],
    { colour: '', transparency: 'any' },
  ],
])('a filter %s', (_, filter, ids, expected) => {
  expect(
    applicableFilter(
      bricks.filter(({ partId }) => ids.includes(partId)),
      filter,
    ),
  ).toEqual(expected)
})
