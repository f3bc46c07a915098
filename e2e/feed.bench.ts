import { GetMediaFeed } from '../src/features/community/post/operations.generated'
import { type App, expect, test } from './app'
import { measureHeapBytes, printResult, scroll, percentWithin, recordFrames } from './measure'

test.use({ serviceWorkers: 'block' })
test.setTimeout(600_000)

const count = 300

test('three hundred posts scroll evenly and leave no trace', async ({ app, page }) => {
  await openFeed(app)
  await scrollTo(app, 30)
  const early = await measureHeapBytes(page)
  const motion = await recordFrames(page, () => scrollTo(app, count))
  const share = percentWithin(motion, 20)
  printResult(`Frames under 20 ms while ${count} posts scroll`, share, '%', 'at least 95')
  const growth = (await measureHeapBytes(page)) / early
  printResult(`Memory after ${count} posts, against that after 30`, growth, 'times', 'under 1.5')
  expect(share).toBeGreaterThanOrEqual(95)
  expect(growth).toBeLessThan(1.5)
})

test('photos are there when they come into sight', async ({ app }) => {
  await openFeed(app)
  const share = await app.visiblePage.evaluate(async (scroller) => {
    const speed = 2000
    const seen = new Map<string, boolean>()
    let last = performance.now()
    while (seen.size < 100) {
      const now = await new Promise<number>(requestAnimationFrame)
      scroller.scrollTop += ((now - last) / 1000) * speed
      last = now
      for (const photo of scroller.querySelectorAll<HTMLImageElement>('article > div img')) {
        if (photo.getBoundingClientRect().top >= innerHeight || seen.has(photo.src)) continue
        seen.set(photo.src, photo.complete && photo.naturalWidth > 0)
      }
    }
    return ([...seen.values()].filter(Boolean).length / seen.size) * 100
  })
  printResult(
    'Photos there when their upper edge appears at 2,000 pixels a second',
    share,
    '%',
    'at least 95',
  )
  expect(share).toBeGreaterThanOrEqual(95)
})

async function openFeed(app: App): Promise<void> {
  await app.open()
  await fillFeed(app)
  await app.reload()
  await app.selectTab('Feed')
  await expect(app.visiblePage.getByRole('article').first()).toBeVisible()
}

async function scrollTo(app: App, index: number): Promise<void> {
  const last = app.visiblePage.locator('li[aria-posinset]').last()
  while (Number(await last.getAttribute('aria-posinset')) < index) await scroll(app.page, 3)
}

/** There are fewer posts, so they come round again; their photos are fetched anew each time. */
async function fillFeed(app: App): Promise<void> {
  const question = { limit: 50, config_name: 'pom_mediafeed_ordered', width: 768, recreateAvatar: false }
  const { media_feed: feed } = await app.request(GetMediaFeed, question)
  const edges = feed!.edges.flatMap((post) => post ?? [])
  const posts = Array.from({ length: count }, (_, index) => {
    const post = edges[index % edges.length]!
    const photo = post.media.main_image!
    const main_image = { ...photo, url: `${photo.url}&post=${index}` }
    return { ...post, id: `${post.id}-${index}`, media: { ...post.media, main_image } }
  })
  await app.page.route('**/graphql', (route) => {
    const { operationName, variables } = route.request().postDataJSON() as {
      operationName: string
      variables: { cursor?: string; limit: number }
    }
    if (operationName !== GetMediaFeed.name) return route.fallback()
    const start = Number(variables.cursor ?? 0)
    const end = start + variables.limit
    const answer = {
      ...feed,
      totalCount: count,
      pageInfo: { hasNextPage: end < count, endCursor: String(end) },
      edges: posts.slice(start, end),
    }
    return route.fulfill({ json: { data: { media_feed: answer } } })
  })
}
