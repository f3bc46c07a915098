import { expect, test } from './app'

test('a tester chooses the variant of an experiment', async ({ app, page }) => {
  await app.openPage('/devConfigScreen', {})
  const game = page.getByRole('combobox', { name: 'ftue_game_variation' })
  await expect(game).toBeDisabled()
  await page.getByRole('button', { name: 'Enable dev config' }).click()
  await game.selectOption('custom value')
  const done = page.getByRole('button', { name: 'done' })
  await expect(done).toBeDisabled()
  await page.getByRole('dialog').getByRole('textbox').fill('enabled')
  await done.click()
  await expect(game).toHaveValue('enabled')
  await app.reload()
  await expect(game).toHaveValue('enabled')
})
