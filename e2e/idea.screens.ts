import { readFileSync } from 'node:fs'
import type { Route } from '@playwright/test'
import type { CraftsByBuildableQuery } from '../src/core/api/types.generated'
import { UpdatePoMUserSetCount } from '../src/features/ideas/idea-page/operations.generated'
import type { App } from './app'
import { answerTo, forgetAnswers, screens } from './screens'

const toasty = '/ideas/fb682e79-4f54-5eb6-9393-20a3a760995f'
const street = '/ideas/c2db3a96-125a-52ba-a45a-d45a8db106bb'

screens('idea', async ({ app, page, show }) => {
  await app.open()
  await app.havePile()
  await app.request(UpdatePoMUserSetCount, { set_num: 'T-340', set_count: 1 })

  await answerTo(page, 'CraftsByBuildable', manyPhotos)
  await app.open(toasty)
  await tabs(app).first().waitFor()
  await show('idea/idea')
  await tabs(app)
    .first()
    .evaluate((tab) => tab.scrollIntoView({ block: 'center' }))
  await show('idea/found')
  await tabs(app).last().tap()
  await show('idea/missing')
  await app.shownPage.evaluate((section) => section.scrollTo(0, 0))
  await app.shownPage.locator('[aria-expanded]').tap()
  await show('idea/parts-source')
  await app.pressBack()
  await app.shownPage.getByRole('heading', { level: 2 }).first().tap()
  await app.shownPage.getByTestId('ideasPhotosScreen').waitFor()
  await show('idea/photos')
  await page.unrouteAll()

  await app.open(street)
  await tabs(app).first().waitFor()
  await show('idea/set')
})

screens('idea that is not there', async ({ app, page, show }) => {
  await app.open(`${street}/photos`)
  await show('idea/no-photos')
  await app.open(street)
  await app.shownPage.locator('footer').waitFor()
  await app.shownPage.locator('footer').evaluate((panel) => panel.previousElementSibling?.scrollIntoView())
  await show('idea/without-parts')
  await app.open('/ideas/none')
  await show('idea/unknown')

  await app.havePile()
  await answerTo(page, 'GetUserPartsForIdea', (route) => route.abort())
  await app.open(toasty)
  await app.shownPage.getByRole('alert').scrollIntoViewIfNeeded()
  await show('idea/parts-error')
  await answerTo(page, 'GetPocketIdea', (route) => route.abort())
  await forgetAnswers(page)
  await app.open(toasty)
  await app.shownPage.getByRole('alert').waitFor()
  await show('idea/error')
  await page.unrouteAll()
  await answerTo(page, 'GetPocketIdea', () => undefined)
  await forgetAnswers(page)
  await app.open(toasty)
  await show('idea/loading')
})

screens('idea that a user has sent in', async ({ app, page, show }) => {
  await app.open()
  const photo = {
    name: 'boat.jpg',
    mimeType: 'image/jpeg',
    buffer: readFileSync('server/bricks/samples/01.jpg'),
  }
  const notes = 'The sail is a napkin.\nIt swims for ten minutes.'
  const multipart = { title: 'The Sponge That Wanted to Sea', genre: 'Ships', partCount: '42', notes, photo }
  await page.request.post('/submit', { multipart })
  await app.tabBar.getByRole('button').last().tap()
  await page.getByTestId('userProfileSwitcherIdeasKey').tap()
  await page.getByTestId('ideaCell').tap()
  await app.shownPage.getByText('napkin').waitFor()
  await show('idea/sent-in')
  await app.shownPage.locator('header button').last().tap()
  await show('idea/sent-in-menu')
})

const tabs = (app: App) => app.shownPage.getByRole('tab')

/** As if everybody had built it. */
async function manyPhotos(route: Route): Promise<void> {
  const response = await route.fetch()
  const { data } = (await response.json()) as { data: CraftsByBuildableQuery }
  const photos = data.crafts_by_buildable!
  const edges = Array.from({ length: 14 }, (_, index) => ({ ...photos.edges[0]!, id: `${index}` }))
  await route.fulfill({ json: { data: { crafts_by_buildable: { ...photos, totalCount: 128, edges } } } })
}
