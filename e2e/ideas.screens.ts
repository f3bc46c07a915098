import type { Page, Route } from '@playwright/test'
import type { App } from './app'
import { forgetAnswers, screens } from './screens'

screens('ideas feed', async ({ app, page, show }) => {
  await app.open()
  await openFeed(app)
  await show('ideas/without-parts')
  await button(app, 1).tap()
  await show('ideas/match-intro')
  await app.pressBack()

  await app.havePile()
  await openFeed(app)
  await show('ideas/feed')
  await button(app, 1).tap()
  await show('ideas/match-filter')
  await page.getByTestId('exactFilterPartsMatchBtn').tap()
  await page.getByTestId('ideasFilterShowBtn').tap()
  await cards(app).first().waitFor()
  await app.shownPage.evaluate((feed) => feed.scrollTo(0, 700))
  await show('ideas/pinned')
  // Each time more ideas come.
  for (let height = 0, next = 1; height !== next; await page.waitForTimeout(1000)) {
    height = next
    next = await app.shownPage.evaluate((feed) => {
      feed.scrollTo(0, feed.scrollHeight)
      return feed.scrollHeight
    })
  }
  await show('ideas/end')
  await button(app, 0).tap()
  await page.getByTestId('largeSizeFilterPartsMatchBtn').tap()
  await show('ideas/size-filter')
  await page.getByTestId('ideasFilterShowBtn').tap()
  await page.waitForTimeout(1000)
  await show('ideas/nothing')

  await answerFeed(page, (route) => route.abort())
  await forgetAnswers(page)
  await app.reload()
  await openFeed(app)
  await app.shownPage.getByRole('alert').waitFor()
  await show('ideas/error')
  await answerFeed(page, () => undefined)
  await app.reload()
  await openFeed(app)
  await show('ideas/loading')
})

screens('ideas search', async ({ app, page, show }) => {
  await app.open()
  await openFeed(app)
  await app.shownPage.locator('header button').last().tap()
  await show('ideas/search')
  const field = page.getByRole('searchbox')
  await field.fill('b')
  await app.shownPage.locator('li').first().waitFor()
  await show('ideas/search-results')
  await field.fill('qwertz')
  await page.waitForTimeout(1500)
  await show('ideas/search-nothing')
})

const cards = (app: App) => app.shownPage.getByTestId('ideasScreenIdeasList')

/** Of the two filters: the size, and what must lie at hand. */
const button = (app: App, index: number) => app.shownPage.getByTestId('ideasFilter').nth(index)

async function openFeed({ tabBar, shownPage }: App): Promise<void> {
  await tabBar.getByRole('button').nth(1).tap()
  await shownPage.getByTestId('ideasFilter').first().waitFor()
}

async function answerFeed(page: Page, answer: (route: Route) => unknown): Promise<void> {
  await page.unrouteAll()
  await page.route('**/graphql', (route) =>
    route.request().postData()?.includes('RbrStavlinSnB') ? answer(route) : route.fallback(),
  )
}
