import { GetMediaFeed } from '../src/features/community/post/operations.generated'
import { type App, expect, test } from './app'
import { measureHeapBytes, printResult, scroll, percentOfFramesWithin, recordFrames } from './measure'

test.use({ serviceWorkers: 'block' })
test.setTimeout(600_000)

const postCount = 300

test('three hundred posts scroll smoothly without filling the memory', async ({ app, page }) => {
  await openFeed(app)
  await scrollTo(app, 30)
  const earlyBytes = await measureHeapBytes(page)
  const frameTiming = await recordFrames(page, () => scrollTo(app, postCount))
  const percent = percentOfFramesWithin(frameTiming, 20)
  printResult(`Frames under 20 ms while ${postCount} posts scroll`, percent, '%', 'at least 95')
  const growth = (await measureHeapBytes(page)) / earlyBytes
  printResult(`Memory after ${postCount} posts, compared with 30 posts`, growth, 'times', 'under 1.5')
  expect(percent).toBeGreaterThanOrEqual(95)
  expect(growth).toBeLessThan(1.5)
})

test('photos have loaded when they scroll into view', async ({ app }) => {
  await openFeed(app)
  const percent = await app.visiblePage.evaluate(async (scroller) => {
    const pixelsPerSecond = 2000
    const isLoadedByUrl = new Map<string, boolean>()
    let lastFrameTime = performance.now()
    while (isLoadedByUrl.size < 100) {
      const now = await new Promise<number>(requestAnimationFrame)
      scroller.scrollTop += ((now - lastFrameTime) / 1000) * pixelsPerSecond
      lastFrameTime = now
      for (const photo of scroller.querySelectorAll<HTMLImageElement>('article > div img')) {
        if (photo.getBoundingClientRect().top >= innerHeight || isLoadedByUrl.has(photo.src)) continue
        isLoadedByUrl.set(photo.src, photo.complete && photo.naturalWidth > 0)
      }
    }
    return ([...isLoadedByUrl.values()].filter(Boolean).length / isLoadedByUrl.size) * 100
  })
  printResult(
    'Photos loaded when their top edge appears, while scrolling 2,000 pixels a second',
    percent,
    '%',
    'at least 95',
  )
  expect(percent).toBeGreaterThanOrEqual(95)
})

async function openFeed(app: App): Promise<void> {
  await app.open()
  await fillFeed(app)
  await app.reload()
  await app.selectTab('Feed')
  await expect(app.visiblePage.getByRole('article').first()).toBeVisible()
}

async function scrollTo(app: App, index: number): Promise<void> {
  const lastRow = app.visiblePage.locator('li[aria-posinset]').last()
  while (Number(await lastRow.getAttribute('aria-posinset')) < index) await scroll(app.page, 3)
}

/**
 * Fills the feed by repeating the server's posts. Each copy gets its own photo address, so that the photo is
 * loaded again.
 */
async function fillFeed(app: App): Promise<void> {
  const feedVariables = { limit: 50, config_name: 'pom_mediafeed_ordered', width: 768, recreateAvatar: false }
  const { media_feed: feed } = await app.request(GetMediaFeed, feedVariables)
  const edges = feed!.edges.flatMap((post) => post ?? [])
  const posts = Array.from({ length: postCount }, (_, index) => {
    const post = edges[index % edges.length]!
    const photo = post.media.main_image!
    const main_image = { ...photo, url: `${photo.url}&post=${index}` }
    return { ...post, id: `${post.id}-${index}`, media: { ...post.media, main_image } }
  })
  await app.mockOperation(GetMediaFeed.name, (route) => {
    const { variables } = route.request().postDataJSON() as { variables: { cursor?: string; limit: number } }
    const start = Number(variables.cursor ?? 0)
    const end = start + variables.limit
    const response = {
      ...feed,
      totalCount: postCount,
      pageInfo: { hasNextPage: end < postCount, endCursor: String(end) },
      edges: posts.slice(start, end),
    }
    return route.fulfill({ json: { data: { media_feed: response } } })
  })
}
