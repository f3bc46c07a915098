import type { Route } from '@playwright/test'
import type { CraftsByBuildableQuery } from '../src/core/api/types.generated'
import { UpdatePoMUserSetCount } from '../src/features/ideas/idea-page/operations.generated'
import type { App } from './app'
import { clearCachedResponses, screens } from './screens'

const toasty = '/ideas/fb682e79-4f54-5eb6-9393-20a3a760995f'
const street = '/ideas/c2db3a96-125a-52ba-a45a-d45a8db106bb'

screens('idea', async ({ app, page, takeScreenshot }) => {
  await app.open()
  await app.seedPile()
  await app.request(UpdatePoMUserSetCount, { set_num: 'T-340', set_count: 1 })

  await app.mockOperation('CraftsByBuildable', respondWithManyPhotos)
  await app.open(toasty)
  await tabs(app).first().waitFor()
  await takeScreenshot('idea/idea')
  await tabs(app)
    .first()
    .evaluate((tab) => tab.scrollIntoView({ block: 'center' }))
  await takeScreenshot('idea/found')
  await tabs(app).last().tap()
  await takeScreenshot('idea/missing')
  await app.visiblePage.evaluate((section) => section.scrollTo(0, 0))
  await app.visiblePage.locator('[aria-expanded]').tap()
  await takeScreenshot('idea/parts-source')
  await app.pressBack()
  await app.visiblePage.getByRole('heading', { level: 2 }).first().tap()
  await app.visiblePage.getByTestId('ideasPhotosScreen').waitFor()
  await takeScreenshot('idea/photos')
  await page.unrouteAll()

  await app.open(street)
  await tabs(app).first().waitFor()
  await takeScreenshot('idea/set')
})

screens('idea that is missing, fails or still loads', async ({ app, page, takeScreenshot }) => {
  await app.open(`${street}/photos`)
  await takeScreenshot('idea/no-photos')
  await app.open(street)
  await app.visiblePage.locator('footer').waitFor()
  await app.visiblePage.locator('footer').evaluate((panel) => panel.previousElementSibling?.scrollIntoView())
  await takeScreenshot('idea/without-parts')
  await app.open('/ideas/none')
  await takeScreenshot('idea/unknown')

  await app.seedPile()
  await app.mockOperation('GetUserPartsForIdea', (route) => route.abort())
  await app.open(toasty)
  await app.visiblePage.getByRole('alert').scrollIntoViewIfNeeded()
  await takeScreenshot('idea/parts-error')
  await app.mockOperation('GetPocketIdea', (route) => route.abort())
  await clearCachedResponses(page)
  await app.open(toasty)
  await app.visiblePage.getByRole('alert').waitFor()
  await takeScreenshot('idea/error')
  await page.unrouteAll()
  await app.mockOperation('GetPocketIdea', () => undefined)
  await clearCachedResponses(page)
  await app.open(toasty)
  await takeScreenshot('idea/loading')
})

screens('idea that a user has sent in', async ({ app, page, takeScreenshot }) => {
  await app.open()
  await app.seedIdea('The Sponge That Wanted to Sea', 'The sail is a napkin.\nIt swims for ten minutes.')
  await app.tabBar.getByRole('button').last().tap()
  await page.getByTestId('userProfileSwitcherIdeasKey').tap()
  await page.getByTestId('ideaCell').tap()
  await app.visiblePage.getByText('napkin').waitFor()
  await takeScreenshot('idea/sent-in')
  await app.visiblePage.locator('header button').last().tap()
  await takeScreenshot('idea/sent-in-menu')
})

const tabs = (app: App) => app.visiblePage.getByRole('tab')

/** Makes the idea look as if 128 users had posted photos of it. */
async function respondWithManyPhotos(route: Route): Promise<void> {
  const response = await route.fetch()
  const { data } = (await response.json()) as { data: CraftsByBuildableQuery }
  const photos = data.crafts_by_buildable!
  const edges = Array.from({ length: 14 }, (_, index) => ({ ...photos.edges[0]!, id: `${index}` }))
  await route.fulfill({ json: { data: { crafts_by_buildable: { ...photos, totalCount: 128, edges } } } })
}
