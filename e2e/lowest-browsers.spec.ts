import { expect, test } from './app'

test('in the oldest supported browsers, links open, pictures load and scans work', async ({ app, page }) => {
  await page.addInitScript(() => {
    const missing: readonly (readonly [object, string])[] = [
      [window, 'requestIdleCallback'],
      [Element.prototype, 'checkVisibility'],
      [HTMLElement.prototype, 'showPopover'],
      [AbortSignal, 'any'],
      [URL, 'canParse'],
      [Response, 'json'],
      [navigator, 'wakeLock'],
    ]
    for (const [owner, name] of missing) Reflect.deleteProperty(owner, name)
  })
  const errors: string[] = []
  page.on('pageerror', ({ message }) => errors.push(message))
  page.on('console', (line) => line.type() === 'warning' && errors.push(line.text()))
  await app.open('/?deep_link_value=/ideas/8ef02155-bbe7-5d76-850e-ff3222958372')
  await expect(app.visiblePage.locator('img[data-state=loaded]').first()).toBeVisible()
  await app.visiblePage.getByRole('button', { name: 'Back' }).tap()
  await app.selectTab('Workshop')
  await app.visiblePage.getByRole('button', { name: 'Try a demo scan' }).tap()
  await expect(page.getByText(/^\d+ ideas$/)).toBeVisible({ timeout: 60_000 })
  await page.getByRole('button', { name: 'Continue' }).tap()
  await expect(app.tab('Ideas')).toHaveAttribute('aria-current', 'page')
  expect(errors).toEqual([])
})
