import { expect, test } from './app'

test('a user adds a set from a theme, and sees it and all its bricks in the workshop', async ({
  app,
  page,
}) => {
  test.slow()
  await app.open()
  await app.selectTab('Workshop')
  await expect(app.button('Scan for a quick play')).toBeVisible()
  // Pauses before lifting the finger. After a quick swipe on a busy machine, the browser sometimes ignores
  // `scroll-snap-stop` and skips a page.
  await app.swipe('left', { distancePx: 300, holdMs: 100 })
  await app.tapButton('Add your sets')
  // The app doesn't know a set with this number, and suggests scanning its bricks into a pocket.
  await page.getByRole('searchbox').fill('75192')
  await expect(app.button('Craft pocket')).toBeVisible()
  await page.getByRole('searchbox').fill('')
  await app.visiblePage.getByRole('button', { name: 'Backyard' }).tap()
  await expect(app.heading('Backyard')).toBeVisible()
  await app.visiblePage.getByRole('button', { name: 'Patient Maple' }).tap()
  await app.loseFirstResponse('UpdatePoMUserSetCount')
  await app.button('Add').tap()
  await expect(app.visiblePage.getByText(': in my sets')).toBeVisible()
  // The button for another copy replaces the tapped one, and takes over the focus.
  await expect(app.button('Add')).toBeFocused()
  await expect(page.getByText('Something went wrong')).toBeHidden()

  await app.pressBack()
  await expect(app.visiblePage.getByRole('button', { name: 'Patient Maple' })).toContainText('100')

  // The first Back leads from the theme to the search, the second to the workshop.
  for (let pages = 2; pages > 0; pages--) await app.pressBack()
  await expect(app.button('76 bricks in sets')).toBeVisible()
  await app.tapButton('My sets')
  await expect(app.visiblePage.getByRole('button', { name: 'Patient Maple' })).toBeVisible()
  await app.pressBack()
  await app.tapButton('76 bricks in sets')
  await expect(app.heading('Plates – Tiles')).toBeVisible()
  const counts = await app.visiblePage.getByRole('figure').allTextContents()
  expect(counts.reduce((sum, count) => sum + Number(count), 0)).toBe(76)
})
