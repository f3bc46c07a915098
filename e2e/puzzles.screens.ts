import type { Page } from '@playwright/test'
import { test } from './app'
import { cameraOver } from './camera'
import { screens } from './screens'

test.use(cameraOver('01'))

screens('puzzles', async ({ app, page, takeScreenshot, translate }) => {
  await unlockHints(page)
  const lessonButton = page.getByTestId('pzlOnboardingOrangeButton')
  await app.open()
  await app.tabBar.getByRole('button').nth(2).tap()
  await takeScreenshot('puzzles-none')
  await app.visiblePage.getByRole('button', { name: translate('Help') }).tap()
  await takeScreenshot('puzzles-help')

  // `seedPile` reloads the app, which then opens the puzzles again.
  await app.seedPile('04')
  await lessonButton.waitFor()
  await takeScreenshot('puzzles-lesson')
  await lessonButton.tap()
  await takeScreenshot('puzzles-first')
  await app.visiblePage.getByRole('button', { name: translate('Quick Play') }).tap()
  await takeScreenshot('puzzles-offer')

  await app.visiblePage.getByTestId('scanAndBuildPuzzleBack').first().tap()
  await lessonButton.waitFor()
  await takeScreenshot('puzzle-lesson')
  for (let lesson = 0; lesson < 2; lesson++) await lessonButton.tap()
  await takeScreenshot('puzzle-picking')
  await page.getByTestId('pzlBuilderDoneButton').tap()
  for (let lesson = 0; lesson < 2; lesson++) await lessonButton.tap()
  await takeScreenshot('puzzle-last-lesson')
  await lessonButton.tap()
  await page.getByTestId('hint-SILHOUETTE').tap()
  await takeScreenshot('puzzle-silhouette')
  await closeSheet(page)
  await page.getByTestId('hint-BITS').tap()
  await page.getByRole('dialog').getByRole('button').nth(6).tap()
  await takeScreenshot('puzzle-bits')
  await closeSheet(page)
  await takeScreenshot('puzzle-solving')

  await page.getByTestId('pzlSolvingDoneButton').tap()
  await page
    .getByTestId('craftPhotoScreen')
    .getByRole('button', { name: translate('Take photo') })
    .tap()
  await page.getByTestId('pzlResultSubmitButton').waitFor()
  await takeScreenshot('puzzle-photo')
  await page.getByTestId('pzlResultSubmitButton').tap()
  await page.getByTestId('pzlReveal').waitFor()
  await page.waitForTimeout(400)
  await takeScreenshot('puzzle-answer')
  await page.getByTestId('pzlSolvedCollectionText').waitFor()
  await takeScreenshot('puzzle-in-album')
  await page.getByTestId('pzlResultDoneButton').tap()
  await page.getByTestId('pzlSolvedDoneButton').waitFor()
  await takeScreenshot('puzzle-solved')
  await page.getByTestId('pzlSolvedDoneButton').tap()
  await lessonButton.tap()
  await takeScreenshot('puzzles-begun')

  await app.tabBar.getByRole('button').nth(4).tap()
  await page.getByTestId('userProfileSwitcherPuzzlesKey').tap()
  await page.getByTestId('pzlCollectionItemSolved').waitFor()
  await takeScreenshot('puzzle-albums')
  await page.getByTestId('pzlCollectionItemSolved').tap()
  await takeScreenshot('puzzle-card')
})

async function closeSheet(page: Page): Promise<void> {
  await page.getByRole('dialog').getByRole('button').last().tap()
}

/** Makes the hints available immediately, instead of half a minute apart. */
async function unlockHints(page: Page): Promise<void> {
  const hint = (hintType: string, maxItems: number) => ({ hintType, timeInterval: 0, maxItems })
  const hints = [hint('TITLE', 0), hint('SILHOUETTE', 0), hint('BITS', 2)]
  await page.route('**/graphql', (route) =>
    (route.request().postData() ?? '').includes('puzzle_hints_config')
      ? route.fulfill({ json: { data: { json_config: JSON.stringify({ hints }) } } })
      : route.fallback(),
  )
}
