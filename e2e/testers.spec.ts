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

test('a tester drags the language menu, also in browsers without `movementX`', async ({ app, page }) => {
  await page.addInitScript(() => {
    for (const name of ['movementX', 'movementY']) Reflect.deleteProperty(MouseEvent.prototype, name)
  })
  await app.openPage('/settingsScreen', {}, 'profile')
  for (let tap = 0; tap < 10; tap++) await page.getByTestId('developerTapArea').tap()
  await page.getByRole('button', { name: 'Show floating language menu' }).tap()
  const menu = page.getByTestId('floatingLanguageMenu')
  const { x, y } = (await menu.boundingBox())!
  await page.mouse.move(x + 40, y + 15)
  await page.mouse.down()
  await page.mouse.move(x + 100, y + 75)
  await page.mouse.move(x + 140, y + 115)
  await page.mouse.up()
  expect(await menu.boundingBox()).toMatchObject({ x: x + 100, y: y + 100 })
})
