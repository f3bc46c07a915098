import { RbrStavlinSnB } from '../src/features/ideas/operations.generated'
import { expect, test, type App } from './app'
import { printResult, scroll, percentOfFramesWithin, recordFrames } from './measure'

test.use({ serviceWorkers: 'block' })

test('three hundred ideas scroll smoothly', async ({ app, page }) => {
  test.slow()
  await app.open()
  await fillFeed(app, 300)
  await app.reload()
  await app.selectTab('Ideas')
  await expect(app.visiblePage.getByTestId('ideasScreenIdeasList').first()).toBeVisible()
  const frameTiming = await recordFrames(page, async () => {
    while (!(await app.button('Scan parts').isVisible())) await scroll(page, 4)
  })
  const percent = percentOfFramesWithin(frameTiming, 20)
  printResult('Frames under 20 ms while 300 ideas scroll', percent, '%', 'at least 95')
  expect(percent).toBeGreaterThanOrEqual(95)
})

/** Fills the feed by repeating the server's ideas, page by page as the app requests them. */
async function fillFeed(app: App, count: number): Promise<void> {
  const feedVariables = { page_size: 50, cursor: '', match_threshold: 0, width: 327, recreateAvatar: false }
  const { rbr_stavlin_snb: feed } = await app.request(RbrStavlinSnB, feedVariables)
  const { edges } = feed!
  const ideas = Array.from({ length: count }, (_, index) => {
    const edge = edges[index % edges.length]!
    return { ...edge, node: { ...edge.node, id: `${edge.node.id}-${index}` } }
  })
  await app.mockOperation(RbrStavlinSnB.name, (route) => {
    const { variables } = route.request().postDataJSON() as { variables: typeof feedVariables }
    const end = Number(variables.cursor) + variables.page_size
    const response = {
      ...feed,
      totalCount: count,
      pageInfo: { hasNextPage: end < count, endCursor: String(end) },
      edges: ideas.slice(Number(variables.cursor), end),
    }
    return route.fulfill({ json: { data: { rbr_stavlin_snb: response } } })
  })
}
