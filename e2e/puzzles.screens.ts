import type { Page } from '@playwright/test'
import { test } from './app'
import { cameraOver } from './camera'
import { screens } from './screens'

test.use(cameraOver('01'))

screens('puzzles', async ({ app, page, show, say }) => {
  await openHintsAtOnce(page)
  const answer = page.getByTestId('pzlOnboardingOrangeButton')
  await app.open()
  await app.tabBar.getByRole('button').nth(2).tap()
  await show('puzzles-none')
  await app.shownPage.getByRole('button', { name: say('Help') }).tap()
  await show('puzzles-help')

  // The tab stays the chosen one.
  await app.havePile('04')
  await answer.waitFor()
  await show('puzzles-lesson')
  await answer.tap()
  await show('puzzles-first')
  await app.shownPage.getByRole('button', { name: say('Quick Play') }).tap()
  await show('puzzles-offer')

  await app.shownPage.getByTestId('scanAndBuildPuzzleBack').first().tap()
  await answer.waitFor()
  await show('puzzle-lesson')
  for (let lesson = 0; lesson < 2; lesson++) await answer.tap()
  await show('puzzle-picking')
  await page.getByTestId('pzlBuilderDoneButton').tap()
  for (let lesson = 0; lesson < 2; lesson++) await answer.tap()
  await show('puzzle-last-lesson')
  await answer.tap()
  await page.getByTestId('hint-SILHOUETTE').tap()
  await show('puzzle-silhouette')
  await closeSheet(page)
  await page.getByTestId('hint-BITS').tap()
  await page.getByRole('dialog').getByRole('button').nth(6).tap()
  await show('puzzle-bits')
  await closeSheet(page)
  await show('puzzle-solving')

  await page.getByTestId('pzlSolvingDoneButton').tap()
  await page
    .getByTestId('craftPhotoScreen')
    .getByRole('button', { name: say('Take photo') })
    .tap()
  await page.getByTestId('pzlResultSubmitButton').waitFor()
  await show('puzzle-photo')
  await page.getByTestId('pzlResultSubmitButton').tap()
  await page.getByTestId('pzlReveal').waitFor()
  await page.waitForTimeout(400)
  await show('puzzle-answer')
  await page.getByTestId('pzlSolvedCollectionText').waitFor()
  await show('puzzle-in-album')
  await page.getByTestId('pzlResultDoneButton').tap()
  await page.getByTestId('pzlSolvedDoneButton').waitFor()
  await show('puzzle-solved')
  await page.getByTestId('pzlSolvedDoneButton').tap()
  await answer.tap()
  await show('puzzles-begun')

  await app.tabBar.getByRole('button').nth(4).tap()
  await page.getByTestId('userProfileSwitcherPuzzlesKey').tap()
  await page.getByTestId('pzlCollectionItemSolved').waitFor()
  await show('puzzle-albums')
  await page.getByTestId('pzlCollectionItemSolved').tap()
  await show('puzzle-card')
})

async function closeSheet(page: Page): Promise<void> {
  await page.getByRole('dialog').getByRole('button').last().tap()
}

/** Nobody waits half a minute for each. */
async function openHintsAtOnce(page: Page): Promise<void> {
  const hint = (hintType: string, maxItems: number) => ({ hintType, timeInterval: 0, maxItems })
  const hints = [hint('TITLE', 0), hint('SILHOUETTE', 0), hint('BITS', 2)]
  await page.route('**/graphql', (route) =>
    (route.request().postData() ?? '').includes('puzzle_hints_config')
      ? route.fulfill({ json: { data: { json_config: JSON.stringify({ hints }) } } })
      : route.fallback(),
  )
}
