import { readFile } from 'node:fs/promises'
import sharp from 'sharp'
import { expect, test } from './app'
import { cameraOver, photoPath } from './camera'
import { GetIdeasSearchCursorPockets } from '../src/features/ideas/search/operations.generated'
import { SaveUserCraft } from '../src/features/photo/operations.generated'

test.use(cameraOver('01'))

test('a user photographs their build, posts the photo once the server is back, and deletes it', async ({
  app,
  page,
}) => {
  await app.open()
  const { pom_set_search_cursor: searchResult } = await app.request(GetIdeasSearchCursorPockets, {
    query: 'fox',
    cursor: '',
    pageSize: 1,
    width: 327,
    setsOnly: false,
  })
  const idea = searchResult!.edges![0]!
  await app.openPage('/takeCraftPhotoScreen', {
    ideaId: idea.id!,
    ideaName: idea.name!,
    ideaImageUrl: idea.media!.image_preview!.url!,
  })
  await expect(page.getByRole('button', { name: 'Take photo' })).toBeEnabled({ timeout: 20_000 })
  await page.getByRole('button', { name: 'Take photo' }).tap()
  await page.getByRole('button', { name: 'Rotate photo' }).tap()
  await expect(page.getByText('Everyone will see it')).toBeVisible()

  await page.route('**/graphql', (route) => route.abort())
  await page.getByRole('button', { name: 'Post' }).tap()
  await expect(page.getByRole('button', { name: 'Try again' })).toBeVisible()
  await page.unroute('**/graphql')
  // The app is closed before the photo has been posted. At the next start, it leads back to the photo.
  await page.goto('about:blank')
  await app.open()
  await page.getByRole('dialog', { name: 'Your photo is waiting' }).getByRole('button').first().tap()
  await page.getByRole('button', { name: 'Try again' }).tap()
  await expect(page.getByTestId('craftPosted')).toContainText(
    'Soon everyone here can see it. A face in it? Delete it now.',
  )
  await app.reload()
  await expect(app.heading('Hooray!')).toBeVisible()
  await expect(page.getByText('Soon everyone here can see it')).toBeHidden()
  await page.getByRole('button', { name: 'Share' }).tap()
  await expect(page.getByRole('button', { name: 'Copy link', exact: true })).toBeEnabled()
  await page.keyboard.press('Escape')

  await page.getByRole('button', { name: 'Retake photo' }).tap()
  await page.getByRole('button', { name: 'Delete photo' }).tap()
  await expect(page.getByRole('button', { name: 'Take photo' })).toBeEnabled()
})

test('a photo that is saved while sharing has the size in which it was posted', async ({ app, page }) => {
  await app.open()
  const photo = photoPath('02')
  const { save_pom_user_craft: result } = await app.request(SaveUserCraft, {
    buildable_id: 'fb682e79-4f54-5eb6-9393-20a3a760995f',
    image: await readFile(photo, 'base64'),
    width: 327,
    recreateAvatar: false,
  })
  await app.openPage('/photoDetailedScreen', { id: result!.craft!.id })
  await app.visiblePage.getByRole('button', { name: 'Share' }).tap()
  const download = page.waitForEvent('download')
  const sheet = page.getByRole('dialog')
  await expect(sheet).toContainText('#stavlinapp')
  // The app's Instagram page isn't configured in tests, so the app must not promise to feature photos there.
  await expect(sheet).not.toContainText('are featured')
  await sheet.getByRole('button', { name: 'Save' }).tap()
  const saved = await sharp(await (await download).path()).metadata()
  expect(saved.width).toBe((await sharp(photo).metadata()).width)
})

test('a double tap on the shutter does not post the photo', async ({ app, page }) => {
  await app.openPage('/takeCraftPhotoScreen', {
    ideaId: 'fb682e79-4f54-5eb6-9393-20a3a760995f',
    ideaName: 'Toasty',
    ideaImageUrl: '',
  })
  const shutter = page.getByRole('button', { name: 'Take photo' })
  await expect(shutter).toBeEnabled()
  // Taps again as soon as the button for posting has replaced the shutter.
  await shutter.evaluate((element) => {
    const { x, y, width, height } = element.getBoundingClientRect()
    const position = { clientX: x + width / 2, clientY: y + height / 2, bubbles: true, detail: 1 }
    const tapAgain = () => {
      const target = document.elementFromPoint(position.clientX, position.clientY)!
      target.dispatchEvent(new PointerEvent('pointerdown', position))
      target.dispatchEvent(new MouseEvent('click', position))
    }
    new MutationObserver((_changes, observer) => {
      if (element.isConnected) return
      observer.disconnect()
      setTimeout(tapAgain)
    }).observe(document.body, { childList: true, subtree: true })
  })
  await shutter.tap()
  await expect(page.getByRole('button', { name: 'Rotate photo' })).toBeVisible()
  await app.waitForNetworkIdle()
  await expect(page.getByRole('button', { name: 'Post' })).toBeVisible()
})
