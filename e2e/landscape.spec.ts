import { GetPuzzlesFeed } from '../src/features/puzzles/operations.generated'
import { expect, test } from './app'

// Size of the smallest phones in landscape orientation, below the browser's address bar.
test.use({ viewport: { width: 640, height: 280 }, contextOptions: { reducedMotion: 'reduce' } })

test('a phone in landscape orientation shows the whole first run, even with a font twice as large', async ({
  app,
  page,
}) => {
  await app.openAsNewUser()
  await page.evaluate(() => (document.documentElement.style.fontSize = '200%'))
  await page.getByRole('button', { name: 'Next' }).tap()
  await page.getByRole('button', { name: 'Ships' }).tap()
  await page.getByRole('button', { name: 'Next' }).tap()
  await page.getByRole('button', { name: 'Back' }).tap()
  await page.getByRole('button', { name: 'Next' }).tap()
  await page.getByRole('button', { name: 'Nope! (Try demo)' }).tap()
  await expect(page.getByTestId('firstRun')).toHaveCount(0)
})

test('a phone in landscape orientation has space for the photo of a puzzle and the parts of an idea', async ({
  app,
}) => {
  await app.open()
  await app.seedPile('04')
  const { rbr_stavlin_puzzles_feed: feed } = await app.request(GetPuzzlesFeed, {
    dataSource: 'CURRENT',
    width: 327,
  })
  await app.openPage('/puzzleScreen', { id: feed!.puzzles![0]!.puzzle!.id! }, 'puzzles')
  const photo = app.visiblePage.getByRole('img', { name: 'Photo of your parts' })
  await expect(photo).toBeVisible()
  expect((await photo.boundingBox())!.height).toBeGreaterThan(200)

  await app.open('/ideas/fb682e79-4f54-5eb6-9393-20a3a760995f')
  // Scrolls to the part, and fails if something covers its centre there.
  await app.visiblePage
    .getByRole('img', { name: /, \d+\/\d+$/ })
    .first()
    .tap({ trial: true })
})
