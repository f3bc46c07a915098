import type { Locator, Page } from '@playwright/test'
import { expect, test } from './app'
import { cameraOver } from './camera'

test.use({ ...cameraOver('02'), contextOptions: { reducedMotion: 'reduce' } })

test('a user with only a keyboard scans a pile and corrects a brick, and never loses the focus', async ({
  app,
  page,
}) => {
  await watchFocus(page)
  await app.openAsNewUser()
  await activate(page, 'Next')
  await activate(page, 'Animals')
  await activate(page, 'Next')
  await activate(page, 'Yes! Let’s scan')
  await activate(page, 'Scan for a quick play')
  for (const buttonName of ['Next', 'Next', "Let's start!", 'Take photo']) await activate(page, buttonName)
  await expect(page.getByRole('button', { name: 'Continue' })).toBeVisible({ timeout: 60_000 })
  await activate(page, 'Continue')
  await expect(app.heading('Ideas')).toBeFocused()

  await activate(page, 'Workshop', 'Shift+Tab')
  await activate(page, /^\d+ bricks/)
  for (const tip of ['Tap to mark as “Removed”', 'Touch and hold to edit']) {
    await expect(page.locator(':focus')).toContainText(tip)
    await activate(page, 'Got it')
  }
  const brick = await nameOf(app.visiblePage.getByTestId('recognition_scan_is_loaded').nth(4))
  await tabTo(page, brick)
  await page.keyboard.press('ContextMenu')
  await expect(page.getByRole('dialog')).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await expect(page.locator(':focus')).toHaveAccessibleName(brick)
  await page.keyboard.press('ContextMenu')
  await expect(page.getByRole('dialog')).toBeVisible()
  await activate(page, 'Change shape')
  await activate(page, 'Got it')
  const guess = await nameOf(page.getByTestId('pmScanSuggestedPart_1'))
  // The changed brick may move to a distant section, which a small screen would not render yet.
  await page.setViewportSize({ width: 390, height: 3000 })
  await activate(page, guess)
  const [partName] = guess.split(',')
  await expect(page.locator(':focus')).toHaveAccessibleName(new RegExp(`^${partName}, `))
  await expect(page.getByRole('dialog')).toHaveCount(0)
  expect(await page.evaluate(() => document.documentElement.dataset.focusLostAfter)).toBeUndefined()
})

test('a missed brick can be given its box by keyboard too', async ({ app, page }) => {
  await app.setStorageFlags('pomScanEditStepHintAutoShownKey')
  await app.open()
  await app.openPage('/scanEdit', { scanId: await app.seedPocket('01') })
  const bricks = page.getByTestId('boxStepPhoto').getByRole('button')
  await expect(bricks.first()).toBeAttached()
  const count = await bricks.count()
  await activate(page, 'Add')
  const newBox = page.getByRole('button', { name: /^Arrow keys/ })
  await expect(newBox).toBeFocused()
  const before = (await newBox.boundingBox())!
  for (const key of ['ArrowLeft', 'ArrowLeft', 'Shift+ArrowDown']) await page.keyboard.press(key)
  const after = (await newBox.boundingBox())!
  expect(after.x).toBeLessThan(before.x)
  expect(after.width).toBeCloseTo(before.width)
  expect(after.height).toBeGreaterThan(before.height)
  await page.keyboard.press('Enter')
  await expect(bricks).toHaveCount(count + 1)
})

test('a bar of the feed never covers what the keyboard has focused', async ({ app, page }) => {
  await app.open()
  await app.selectTab('Feed')
  await expect(app.visiblePage.getByRole('article').first()).toBeVisible()
  const isFocusVisible = () =>
    page.evaluate(() => {
      const focused = document.activeElement!
      const { x, y, width, height } = focused.getBoundingClientRect()
      return focused.contains(document.elementFromPoint(x + width / 2, y + height / 2))
    })
  await page.getByRole('button', { name: "What's new" }).focus()
  for (const key of ['Tab', 'Shift+Tab'])
    for (let step = 0; step < 12; step++) {
      await page.keyboard.press(key)
      await expect.poll(isFocusVisible).toBe(true)
    }
})

async function nameOf(button: Locator): Promise<string> {
  return (await button.getAttribute('aria-label'))!
}

async function activate(page: Page, name: string | RegExp, key?: 'Shift+Tab'): Promise<void> {
  await tabTo(page, name, key)
  await page.keyboard.press('Enter')
  // Waits 15 frames, as a user would until the screen reader has announced the new page.
  await page.evaluate(async () => {
    for (let frame = 0; frame < 15; frame++) await new Promise(requestAnimationFrame)
  })
}

/** Presses Tab (or `key`) until the focus is on the button with this name. */
async function tabTo(page: Page, name: string | RegExp, key = 'Tab'): Promise<void> {
  const button = page.getByRole('button', { name }).and(page.locator(':focus'))
  await expect(async () => {
    await page.keyboard.press(key)
    expect(await button.count()).toBe(1)
  }).toPass({ intervals: [0] })
}

/**
 * Records the last pressed key when the focus is lost, which means that no element has it for more than 10
 * frames.
 */
async function watchFocus(page: Page): Promise<void> {
  await page.addInitScript(() => {
    let lastKey = ''
    let lostFrameCount = 0
    addEventListener('keydown', ({ key }) => (lastKey = key), true)
    const checkFocus = () => {
      requestAnimationFrame(checkFocus)
      // Tab may leave the page after its last control, which doesn't count as a lost focus.
      const isLost = document.activeElement === document.body && !['', 'Tab', 'Shift'].includes(lastKey)
      lostFrameCount = isLost ? lostFrameCount + 1 : 0
      if (lostFrameCount > 10) document.documentElement.dataset.focusLostAfter ??= lastKey
    }
    checkFocus()
  })
}
