import { expect, test } from './app'
import { cameraOver } from './camera'
import { GetIdeasSearchCursorPockets } from '../src/features/ideas/search/operations.generated'

test.use(cameraOver('01'))

test('somebody photographs what they have built, posts it when the server is back, and takes it back', async ({
  app,
  page,
}) => {
  await app.open()
  const { pom_set_search_cursor: found } = await app.request(GetIdeasSearchCursorPockets, {
    query: 'fox',
    cursor: '',
    pageSize: 1,
    width: 327,
    setsOnly: false,
  })
  const idea = found!.edges![0]!
  await app.openPage('/takeCraftPhotoScreen', {
    ideaId: idea.id!,
    ideaName: idea.name!,
    ideaImageUrl: idea.media!.image_preview!.url!,
  })
  await expect(page.getByRole('button', { name: 'Take photo' })).toBeEnabled({ timeout: 20_000 })
  await page.getByRole('button', { name: 'Take photo' }).tap()
  await page.getByRole('button', { name: 'Rotate photo' }).tap()
  await expect(page.getByText('Everyone can see it')).toBeVisible()

  await page.route('**/graphql', (route) => route.abort())
  await page.getByRole('button', { name: 'Post' }).tap()
  await expect(page.getByRole('button', { name: 'Try again' })).toBeVisible()
  await page.unroute('**/graphql')
  await app.reload()
  await page.getByRole('button', { name: 'Try again' }).tap()
  await expect(app.heading('Hooray!')).toBeVisible()
  await app.reload()
  await expect(app.heading('Hooray!')).toBeVisible()

  await page.getByRole('button', { name: 'Retake photo' }).tap()
  await page.getByRole('button', { name: 'Delete photo' }).tap()
  await expect(page.getByRole('button', { name: 'Take photo' })).toBeEnabled()
})
