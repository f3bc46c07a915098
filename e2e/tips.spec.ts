import type { Locator } from '@playwright/test'
import { type App, expect, lessonKeys, test } from './app'

// The most difficult case: a small phone with the largest text size, in a language with long words.
test.use({ viewport: { width: 360, height: 640 }, locale: 'de-DE' })
test.beforeEach(({ page }) =>
  page.addInitScript(() =>
    addEventListener('DOMContentLoaded', () => (document.documentElement.style.fontSize = '200%')),
  ),
)

async function dismissTip({ page, visiblePage }: App, buttonId: string): Promise<void> {
  const button = page.getByTestId(buttonId)
  await expect(button).toBeInViewport({ ratio: 1 })
  const isReadable = await button.evaluate((element) => {
    const text = element.previousElementSibling!
    text.scrollTo(0, text.scrollHeight)
    return text.lastElementChild!.getBoundingClientRect().bottom <= element.getBoundingClientRect().top
  })
  expect(isReadable, 'the whole tip can be read').toBe(true)
  expect(await visiblePage.evaluate((element) => element.scrollTop)).toBe(0)
  // The second tap must not hit the next tip or a brick below it.
  await button.dblclick()
  await expect(button).toBeHidden()
}

test('the page below a tip does not scroll, and the button of the tip is always visible', async ({
  app,
  page,
}) => {
  test.slow()
  await app.open()
  await app.seedPockets('01', '01', '01')
  const scanId = await app.seedPocket('demo')
  await app.openPage('/partScreen', { partNumber: '3001' })
  await expect(page.getByTestId('pmTooltipPartStep')).toBeVisible()
  await page.mouse.move(180, 320)
  await page.mouse.wheel(0, 600)
  await page.waitForTimeout(300)
  await dismissTip(app, 'pmTooltipPartStep')
  await dismissTip(app, 'pmTooltipPartLongTap')
  await page.waitForTimeout(400)
  await page.mouse.wheel(0, 600)
  await expect.poll(() => app.visiblePage.evaluate((element) => element.scrollTop)).toBeGreaterThan(100)

  await app.openPage('/scanEdit', { scanId })
  await app.tapButton('Verstanden')
  await app.tapButton('Weiter')
  await app.tapButton('Verstanden')
  await dismissTip(app, 'pmTooltipClassStep')
})

test('the praise for a new pocket can be read to the end', async ({ app, page }) => {
  await app.open()
  await app.openPage('/pocketEditSuccess', { scanId: await app.seedPocket('01') })
  const praise = page.getByText(/^Toller Start!/)
  await expect(praise).toBeVisible()
  await page.mouse.move(180, 200)
  const scrollToEnd = async () => {
    await page.mouse.wheel(0, 600)
    const [text, button] = await Promise.all([praise.boundingBox(), app.button('Später').boundingBox()])
    return button!.y - (text!.y + text!.height)
  }
  await expect.poll(scrollToEnd, 'space between text and button').toBeGreaterThanOrEqual(0)
})

/** Returns on how many lines the word lies. */
const countLines = (text: Locator, word: string) =>
  text.evaluate((element, word) => {
    const start = element.textContent.indexOf(word)
    const range = document.createRange()
    range.setStart(element.firstChild!, start)
    range.setEnd(element.firstChild!, start + word.length)
    return range.getClientRects().length
  }, word)

test('large titles and part numbers are not broken within a word', async ({ app }) => {
  await app.setStorageFlags(...lessonKeys)
  await app.open()
  await app.seedPile('01')
  await app.tabBar.getByRole('button', { name: 'Rätsel' }).tap()
  const source = app.visiblePage.getByRole('button', { name: 'Schnellspiel' })
  // While it slides in, a tap would scroll the page to it, and the row would shrink.
  await expect(source).toBeInViewport({ ratio: 1 })
  await source.tap()
  expect(await countLines(app.heading(/^Starte ein Schnellspiel/), 'Schnellspiel')).toBe(1)

  await app.open('/ideas/8ef02155-bbe7-5d76-850e-ff3222958372')
  await app.visiblePage.getByRole('tab', { name: 'Fehlt' }).tap()
  const number = app.visiblePage.getByText('60592', { exact: true })
  await expect(number).toBeVisible()
  expect(await countLines(number, '60592')).toBe(1)
})

test.describe('in Russian, which has longer words', () => {
  test.use({ locale: 'ru-RU' })

  test('the name and number of a pocket are readable', async ({ app }) => {
    await app.open()
    const scanId = await app.seedPocket('01', { scan_number: 123 })
    await app.openPage('/scan', { scanId })
    expect(await countLines(app.heading('Кармашек'), 'Кармашек')).toBe(1)
    await app.openPage('/partScreen', { partNumber: '3001' })
    const pocket = app.visiblePage.getByRole('button', { name: 'Кармашек №123' })
    await expect(pocket).toBeVisible()
    expect(await pocket.evaluate((element) => element.scrollWidth - element.clientWidth)).toBe(0)
  })

  test('long words in a list are broken only at a hyphen', async ({ app }) => {
    await app.openPage('/accountScreenScreen', {}, 'profile')
    expect(await countLines(app.visiblePage.getByText(/^Уведом/), 'ения')).toBe(1)
    await app.openPage('/aboutAppScreen', {}, 'profile')
    expect(await countLines(app.visiblePage.getByText(/^Политика/), 'иальности')).toBe(1)
  })
})
