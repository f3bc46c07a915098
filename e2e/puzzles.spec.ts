import { type App, expect, test } from './app'
import { cameraOver } from './camera'
import { GetPuzzlesFeed, SavePuzzleSolution } from '../src/features/puzzles/operations.generated'

// Reduced motion skips the scanner's slow animation, in which a frame moves over the photo.
test.use({ ...cameraOver('04'), contextOptions: { reducedMotion: 'reduce' } })
test.setTimeout(180_000)

test('a user scans a pile, solves a puzzle with it, photographs the build and finds the card in an album', async ({
  app,
  page,
}) => {
  await app.setStorageFlags('scanFirstLaunchKey')
  const lessonButton = page.getByTestId('pzlOnboardingOrangeButton')
  const takePhoto = page.getByRole('button', { name: 'Take photo' })

  await app.openScanner()
  await takePhoto.tap()
  await page.getByRole('button', { name: /\d+ puzzles?, \d+ ideas/ }).tap({ timeout: 90_000 })
  await expect(app.tab('Puzzles')).toHaveAttribute('aria-current', 'page')
  await lessonButton.tap({ timeout: 20_000 })
  await expect(app.visiblePage.getByTestId('pzlFeedLockIcon')).not.toHaveCount(0)
  await app.visiblePage.getByTestId('scanAndBuildPuzzleBack').first().tap()

  // Two lessons are about finding the bricks, three about building.
  for (let page = 0; page < 2; page++) await lessonButton.tap({ timeout: 20_000 })
  await page.getByTestId('stavlinPartCell').nth(1).tap()
  await page.getByRole('button', { name: 'Pinch to zoom' }).tap()
  await page.getByTestId('pzlBuilderDoneButton').tap()
  for (let page = 0; page < 3; page++) await lessonButton.tap({ timeout: 20_000 })
  await expect(lessonButton).toHaveCount(0)
  // Delays all responses from now on, so that the last changes are still pending when the page reloads.
  await page.evaluate(async () => {
    await navigator.serviceWorker.ready
    const { fetch } = window
    window.fetch = async (...request) => {
      const response = await fetch(...request)
      await new Promise((resolve) => setTimeout(resolve, 5_000))
      return response
    }
  })
  await app.pressBack()
  await page.getByTestId('pzlBuilderDoneButton').tap()

  // The user closes the app and returns half a minute later. By then the hint is available.
  await expect(page.getByRole('button', { name: 'Show silhouette' })).toBeDisabled()
  await page.clock.setSystemTime(Date.now() + 30_000)
  await app.reload()
  await page.getByRole('button', { name: 'Show silhouette' }).tap()
  await page.getByRole('button', { name: 'Got it' }).tap()
  await expect(page.getByText('2/3')).toBeVisible()

  await takePhoto.tap()
  await page.getByTestId('craftPhotoScreen').getByRole('button', { name: 'Take photo' }).tap()
  await page.route('**/graphql', (route) => route.abort())
  await page.getByRole('button', { name: 'Submit' }).tap()
  await expect(page.getByRole('button', { name: 'Try again' })).toBeVisible()
  await page.unroute('**/graphql')
  await page.getByRole('button', { name: 'Try again' }).tap()
  await expect(page.getByText('There is a new collectible')).toBeVisible({ timeout: 20_000 })
  await page.getByTestId('pzlResultDoneButton').tap()
  await expect(app.visiblePage.getByRole('img', { name: 'Your build' })).toBeVisible()
  await page.getByTestId('pzlSolvedDoneButton').tap()

  await lessonButton.tap({ timeout: 20_000 })
  await expect(app.visiblePage.getByTestId('pzlFeedPuzzleFace')).toHaveCount(1)
  await expect(app.visiblePage.getByTestId('pzlFeedLockIcon')).toHaveCount(0)

  await app.selectTab('Profile')
  await page.getByTestId('userProfileSwitcherPuzzlesKey').tap()
  await page.getByTestId('pzlCollectionItemSolved').tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Your build' }).tap()
  await expect(page.getByRole('dialog').getByRole('img', { name: 'Your build' })).toBeVisible()
})

test('a puzzle that no longer exists says so and leads back, even when a photo is submitted for it', async ({
  app,
  page,
}) => {
  await app.openPage('/puzzleScreen', { id: 'no-more' }, 'puzzles')
  await expect(app.visiblePage.getByText('This puzzle is no longer here')).toBeVisible()
  await app.visiblePage.getByRole('button', { name: 'Back' }).tap()
  await expect(app.heading('No puzzles for now')).toBeVisible()

  await app.openPage('/takePuzzlePhotoScreen', { puzzleId: 'no-more' }, 'puzzles')
  await app.visiblePage.getByRole('button', { name: 'Take photo' }).tap()
  await app.visiblePage.getByRole('button', { name: 'Submit' }).tap()
  await expect(page.getByText('This puzzle is no longer here')).toBeVisible()
  await expect(app.heading('No puzzles for now')).toBeVisible()
})

/**
 * Opens the app with a quick-play scan. The returned function solves a puzzle without this app, as if on the
 * user's other phone.
 */
async function openWithPuzzles(app: App): Promise<(index: number) => Promise<unknown>> {
  await app.open()
  await app.seedPile('04')
  const { rbr_stavlin_puzzles_feed: feed } = await app.request(GetPuzzlesFeed, {
    dataSource: 'CURRENT',
    width: 327,
  })
  return (index) => {
    const puzzleId = feed!.puzzles![index]!.puzzle!.id!
    return app.request(SavePuzzleSolution, { puzzleId, progress: 'SOLVED', width: 327 })
  }
}

test('a puzzle solved on the user’s other phone is turned over here when they look again', async ({
  app,
}) => {
  const solveElsewhere = await openWithPuzzles(app)
  const solved = app.visiblePage.getByTestId('pzlFeedPuzzleFace')

  await solveElsewhere(0)
  await app.reload()
  await app.selectTab('Puzzles')
  await expect(solved).toHaveCount(1)
  await solveElsewhere(1)
  await app.selectTab('Feed')
  await app.selectTab('Puzzles')
  await expect(solved).toHaveCount(2)
})

test('the dot for newly solved puzzles disappears whenever the user sees them', async ({ app }) => {
  const solveElsewhere = await openWithPuzzles(app)
  const dot = app.visiblePage.getByTestId('myProfileSwitcherPuzzleDotNotification')
  const puzzles = app.visiblePage.getByTestId('pzlCollectionItemSolved')

  await solveElsewhere(0)
  await app.reload()
  await app.selectTab('Profile')
  await expect(dot).toBeVisible()
  await app.visiblePage.getByTestId('userProfileSwitcherPuzzlesKey').tap()
  await expect(puzzles).toHaveCount(1)
  await expect(dot).toHaveCount(0)

  await app.selectTab('Feed')
  await solveElsewhere(1)
  await app.selectTab('Profile')
  await expect(puzzles).toHaveCount(2)
  await app.waitForNetworkIdle()
  await expect(dot).toHaveCount(0)
})
