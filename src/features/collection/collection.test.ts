import { expect, it } from 'vitest'
import { failOffline, testServices } from '../../core/testing'
import { createInventoryList } from './inventory'
import { GetUserInventory } from './operations.generated'

/**
 * Mocks an inventory from one string per page, such as "AAB": each letter is a part and names its category.
 */
function mockInventory(...pages: readonly string[]) {
  const services = testServices()
  let partCount = 0
  const parts = pages.map((page) =>
    [...page].map((category) => ({
      part_num: String(++partCount),
      user_quantity: partCount,
      category: { name: category, group: 'Bricks' },
    })),
  )
  const respond = ({ cursor }: { cursor: string }) => {
    const pageIndex = Number(cursor)
    return {
      user_set_parts: {
        totalCount: partCount,
        pageInfo: { hasNextPage: pageIndex < pages.length - 1, endCursor: String(pageIndex + 1) },
        edges: parts[pageIndex]!,
      },
    }
  }
  services.mockOperation(GetUserInventory, respond)
  return { services, respond, list: createInventoryList(services) }
}

it.each([
  [['AAAAAAAAAAAABBB'], '[Bricks – A] 5 5 2 [Bricks – B] 3'],
  [['AAAAAA'], '[Bricks – A] 5 1'],
  // A row that is unfinished at the end of a page continues with the next page.
  [['AAA', 'AAAB'], '[Bricks – A] 5 1 [Bricks – B] 1'],
  [['AAAAA', 'BB'], '[Bricks – A] 5 [Bricks – B] 2'],
  [['AA', 'A', 'B'], '[Bricks – A] 3 [Bricks – B] 1'],
  [[''], ''],
])('lists the parts %j in rows of five, with a heading for each category: %s', async (pages, expected) => {
  const { list } = mockInventory(...pages)
  for (const _ of pages) await list.loadMore()
  const rows = list.state.items.map(
    ({ heading, parts }) => `${heading ? `[${heading.join(' – ')}] ` : ''}${parts.length}`,
  )
  expect(rows.join(' ')).toBe(expected)
})

it('a page that fails to load is not the end of the list', async () => {
  const { services, respond, list } = mockInventory('AAAAAAA', 'AB')
  await list.loadMore()
  services.mockOperation(GetUserInventory, failOffline)
  await list.loadMore()
  expect(list.state).toMatchObject({ status: 'error', hasNextPage: true })
  services.mockOperation(GetUserInventory, respond)
  await list.retry()
  expect(list.state.items.flatMap(({ parts }) => parts).length).toBe(9)
})
