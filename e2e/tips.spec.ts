import { type App, expect, test } from './app'

// The least room that there is: a small phone, set to the largest letters, in a language with long words.
test.use({ viewport: { width: 360, height: 640 }, locale: 'de-DE' })
test.beforeEach(({ page }) =>
  page.addInitScript(() =>
    addEventListener('DOMContentLoaded', () => (document.documentElement.style.fontSize = '200%')),
  ),
)

async function putAway({ page, visiblePage }: App, tip: string): Promise<void> {
  const button = page.getByTestId(tip)
  await expect(button).toBeInViewport({ ratio: 1 })
  const card = await button.evaluate((element) => {
    const words = element.previousElementSibling!
    words.scrollTo(0, words.scrollHeight)
    return words.lastElementChild!.getBoundingClientRect().bottom <= element.getBoundingClientRect().top
  })
  expect(card, 'all of it can be read').toBe(true)
  expect(await visiblePage.evaluate((element) => element.scrollTop)).toBe(0)
  await button.tap()
  await expect(button).toBeHidden()
}

test('whatever a tip lies over stays still, and its button is always in sight', async ({ app, page }) => {
  test.slow()
  await app.open()
  await app.seedPockets('01', '01', '01')
  const scanId = await app.seedPocket('demo')
  await app.openPage('/partScreen', { partNumber: '3001' })
  await expect(page.getByTestId('pmTooltipPartStep')).toBeVisible()
  await page.mouse.move(180, 320)
  await page.mouse.wheel(0, 600)
  await page.waitForTimeout(300)
  await putAway(app, 'pmTooltipPartStep')
  await putAway(app, 'pmTooltipPartLongTap')
  await page.mouse.wheel(0, 600)
  await expect.poll(() => app.visiblePage.evaluate((element) => element.scrollTop)).toBeGreaterThan(100)

  await app.openPage('/scanEdit', { scanId })
  await app.tapRow('Verstanden')
  await app.tapRow('Weiter')
  await app.tapRow('Verstanden')
  await putAway(app, 'pmTooltipClassStep')
})
