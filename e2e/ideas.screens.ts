import type { App } from './app'
import { clearCachedResponses, screens } from './screens'

screens('ideas feed', async ({ app, page, takeScreenshot }) => {
  await app.open()
  await openFeed(app)
  await takeScreenshot('ideas/without-parts')
  await filterButton(app, 1).tap()
  await takeScreenshot('ideas/match-intro')
  await app.pressBack()

  await app.seedPile()
  await openFeed(app)
  await takeScreenshot('ideas/feed')
  await filterButton(app, 1).tap()
  await takeScreenshot('ideas/match-filter')
  await page.getByTestId('exactFilterPartsMatchBtn').tap()
  await page.getByTestId('ideasFilterShowBtn').tap()
  await cards(app).first().waitFor()
  await app.visiblePage.evaluate((feed) => feed.scrollTo(0, 700))
  await takeScreenshot('ideas/pinned')
  // Scrolls down until no more ideas are loaded.
  for (let height = 0, next = 1; height !== next; await page.waitForTimeout(1000)) {
    height = next
    next = await app.visiblePage.evaluate((feed) => {
      feed.scrollTo(0, feed.scrollHeight)
      return feed.scrollHeight
    })
  }
  await takeScreenshot('ideas/end')
  await filterButton(app, 0).tap()
  await page.getByTestId('largeSizeFilterPartsMatchBtn').tap()
  await takeScreenshot('ideas/size-filter')
  await page.getByTestId('ideasFilterShowBtn').tap()
  await page.waitForTimeout(1000)
  await takeScreenshot('ideas/nothing')

  await app.mockOperation('RbrStavlinSnB', (route) => route.abort())
  await clearCachedResponses(page)
  await app.reload()
  await openFeed(app)
  await app.visiblePage.getByRole('alert').waitFor()
  await takeScreenshot('ideas/error')
  await app.mockOperation('RbrStavlinSnB', () => undefined)
  await app.reload()
  await openFeed(app)
  await takeScreenshot('ideas/loading')
})

screens('ideas search', async ({ app, page, takeScreenshot }) => {
  await app.open()
  await openFeed(app)
  await app.visiblePage.locator('header button').last().tap()
  await takeScreenshot('ideas/search')
  const field = page.getByRole('searchbox')
  await field.fill('b')
  await app.visiblePage.locator('li').first().waitFor()
  await takeScreenshot('ideas/search-results')
  await field.fill('qwertz')
  await page.waitForTimeout(1500)
  await takeScreenshot('ideas/search-nothing')
})

const cards = (app: App) => app.visiblePage.getByTestId('ideasScreenIdeasList')

/** Returns a filter's button: 0 for the size, 1 for how many of an idea's parts the user must have. */
const filterButton = (app: App, index: number) => app.visiblePage.getByTestId('ideasFilter').nth(index)

async function openFeed({ tabBar, visiblePage }: App): Promise<void> {
  await tabBar.getByRole('button').nth(1).tap()
  await visiblePage.getByTestId('ideasFilter').first().waitFor()
}
