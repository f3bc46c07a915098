import { expect, it } from 'vitest'
import { failOffline, testServices } from '../../core/testing'
import { inventoryList } from './inventory'
import { GetUserInventory } from './operations.generated'

/** The parts of a page, such as "AAB": one letter a part, named by its category. */
function pagesOf(...pages: readonly string[]) {
  const services = testServices()
  let number = 0
  const parts = pages.map((page) =>
    [...page].map((name) => ({
      part_num: String(++number),
      user_quantity: number,
      category: { name, group: 'Bricks' },
    })),
  )
  const answer = ({ cursor }: { cursor: string }) => {
    const at = Number(cursor)
    return {
      user_set_parts: {
        totalCount: number,
        pageInfo: { hasNextPage: at < pages.length - 1, endCursor: String(at + 1) },
        edges: parts[at]!,
      },
    }
  }
  services.mockOperation(GetUserInventory, answer)
  return { services, answer, list: inventoryList(services) }
}

it.each([
  [['AAAAAAAAAAAABBB'], '[Bricks – A] 5 5 2 [Bricks – B] 3'],
  [['AAAAAA'], '[Bricks – A] 5 1'],
  // Rows go on where a page has ended.
  [['AAA', 'AAAB'], '[Bricks – A] 5 1 [Bricks – B] 1'],
  [['AAAAA', 'BB'], '[Bricks – A] 5 [Bricks – B] 2'],
  [['AA', 'A', 'B'], '[Bricks – A] 3 [Bricks – B] 1'],
  [[''], ''],
])('%j stands in rows of five under its categories: %s', async (pages, expected) => {
  const { list } = pagesOf(...pages)
  for (const _ of pages) await list.loadMore()
  const rows = list.state.items.map(
    ({ heading, parts }) => `${heading ? `[${heading.join(' – ')}] ` : ''}${parts.length}`,
  )
  expect(rows.join(' ')).toBe(expected)
})

it('a page that fails is no end of the list', async () => {
  const { services, answer, list } = pagesOf('AAAAAAA', 'AB')
  await list.loadMore()
  services.mockOperation(GetUserInventory, failOffline)
  await list.loadMore()
  expect(list.state).toMatchObject({ status: 'error', hasNextPage: true })
  services.mockOperation(GetUserInventory, answer)
  await list.retry()
  expect(list.state.items.flatMap(({ parts }) => parts).length).toBe(9)
})
