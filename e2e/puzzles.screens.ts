import { cameraOver } from './camera'
import { test } from './app'
import { screens } from './screens'

test.use(cameraOver('01'))

screens('puzzles', async ({ app, page, show }) => {
  await app.open()
  await app.tab(/Puzzles|Rätsel/ as never).tap()
  await show('puzzles-none')

  await app.havePile('04')
  await app.tab(/Puzzles|Rätsel/ as never).tap()
  await page.waitForTimeout(1500)
  await show('puzzles-lesson')
  await page.getByTestId('pzlOnboardingOrangeButton').tap()
  await show('puzzles-first')

  await page.getByTestId('scanAndBuildPuzzleBack').first().tap()
  await page.waitForTimeout(1800)
  await show('puzzle-lesson')
  await page.getByTestId('pzlOnboardingOrangeButton').tap()
  await page.waitForTimeout(900)
  await page.getByTestId('pzlOnboardingOrangeButton').tap()
  await show('puzzle-picking')
  await page.getByTestId('pzlBuilderDoneButton').tap()
  await page.waitForTimeout(1500)
  for (let index = 0; index < 3; index++) {
    await page.getByTestId('pzlOnboardingOrangeButton').tap()
    await page.waitForTimeout(300)
  }
  await show('puzzle-solving')
  await page.getByTestId('pzlSolvingDoneButton').tap()
  await page.waitForTimeout(2500)
  await show('puzzle-photo')
  await page.getByRole('button', { name: /Take photo|Foto machen/ }).tap()
  await page.getByTestId('pzlResultSubmitButton').tap()
  await page.getByTestId('pzlReveal').waitFor()
  await page.waitForTimeout(500)
  await show('puzzle-answer')
  await page.waitForTimeout(2000)
  await show('puzzle-album')
  await page.getByTestId('pzlResultDoneButton').tap()
  await page.waitForTimeout(500)
  await show('puzzle-solved')
  await page.getByTestId('pzlSolvedDoneButton').tap()
  await page.waitForTimeout(1000)
  await show('puzzles-one-solved')
})
