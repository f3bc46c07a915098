import type { Page } from '@playwright/test'
import { expect, test } from './app'
import { cameraOver } from './camera'

test.use({ ...cameraOver('02'), contextOptions: { reducedMotion: 'reduce' } })

test('who only has keys scans a pile and puts a brick right, and always knows where they are', async ({
  app,
  page,
}) => {
  await watchFocus(page)
  await app.openAsNewUser()
  await press(page, 'Next')
  await press(page, 'Animals')
  await press(page, 'Next')
  await press(page, 'Yes! Let’s scan')
  await press(page, 'Scan for a quick play')
  for (const answer of ['Next', 'Next', "Let's start!", 'Take photo']) await press(page, answer)
  await expect(page.getByRole('button', { name: 'Continue' })).toBeVisible({ timeout: 60_000 })
  await press(page, 'Continue')
  await expect(app.heading('Ideas')).toBeFocused()

  await press(page, 'Workshop', 'Shift+Tab')
  await press(page, /^\d+ bricks/)
  for (const tip of ['Tap to mark as “Removed”', 'Touch and hold to edit']) {
    await expect(page.locator(':focus')).toContainText(tip)
    await press(page, 'Got it')
  }
  await reach(page, /^Brick 2 x 2 Corner, /)
  await page.keyboard.press('ContextMenu')
  await press(page, 'Change shape')
  await press(page, 'Got it')
  await press(page, /^Brick 2 x 2, /)
  await expect(page.locator(':focus')).toHaveAccessibleName(/^Brick 2 x 2, /)
  await expect(page.getByRole('dialog')).toHaveCount(0)
  expect(await page.evaluate(() => document.documentElement.dataset.lost)).toBeUndefined()
})

test('a brick without a box gets one by keys too', async ({ app, page }) => {
  await page.addInitScript(() => localStorage.setItem('pomScanEditStepHintAutoShownKey', 'true'))
  await app.open()
  await app.openPage('/scanEdit', { scanId: await app.seedPocket('01') })
  const bricks = page.getByTestId('boxStepPhoto').getByRole('button')
  await expect(bricks.first()).toBeAttached()
  const count = await bricks.count()
  await press(page, 'Add')
  const drawn = page.getByRole('button', { name: /^Arrow keys/ })
  await expect(drawn).toBeFocused()
  const before = (await drawn.boundingBox())!
  for (const key of ['ArrowLeft', 'ArrowLeft', 'Shift+ArrowDown']) await page.keyboard.press(key)
  const after = (await drawn.boundingBox())!
  expect(after.x).toBeLessThan(before.x)
  expect(after.width).toBeCloseTo(before.width)
  expect(after.height).toBeGreaterThan(before.height)
  await page.keyboard.press('Enter')
  await expect(bricks).toHaveCount(count + 1)
})

test('what keys reach in the feed lies below none of its bars', async ({ app, page }) => {
  await app.open()
  await app.selectTab('Feed')
  await expect(app.visiblePage.getByRole('article').first()).toBeVisible()
  const isSeen = () =>
    page.evaluate(() => {
      const focused = document.activeElement!
      const { x, y, width, height } = focused.getBoundingClientRect()
      return focused.contains(document.elementFromPoint(x + width / 2, y + height / 2))
    })
  await page.getByRole('button', { name: "What's new" }).focus()
  for (const way of ['Tab', 'Shift+Tab'])
    for (let step = 0; step < 12; step++) {
      await page.keyboard.press(way)
      await expect.poll(isSeen).toBe(true)
    }
})

async function press(page: Page, name: string | RegExp, way?: 'Shift+Tab'): Promise<void> {
  await reach(page, name, way)
  await page.keyboard.press('Enter')
  // Nobody goes on before they have heard what has come.
  await page.evaluate(async () => {
    for (let frame = 0; frame < 15; frame++) await new Promise(requestAnimationFrame)
  })
}

/** From where the focus is, as somebody does who hears what it comes to. */
async function reach(page: Page, name: string | RegExp, way = 'Tab'): Promise<void> {
  const button = page.getByRole('button', { name }).and(page.locator(':focus'))
  await expect(async () => {
    await page.keyboard.press(way)
    expect(await button.count()).toBe(1)
  }).toPass({ intervals: [0] })
}

/** Notes the key after which the focus was on nothing, for longer than a page needs to be drawn. */
async function watchFocus(page: Page): Promise<void> {
  await page.addInitScript(() => {
    let pressed = ''
    let frames = 0
    addEventListener('keydown', ({ key }) => (pressed = key), true)
    const look = () => {
      requestAnimationFrame(look)
      // Behind the last thing on a page Tab leads out of it.
      const isLost = document.activeElement === document.body && !['', 'Tab', 'Shift'].includes(pressed)
      frames = isLost ? frames + 1 : 0
      if (frames > 10) document.documentElement.dataset.lost ??= pressed
    }
    look()
  })
}
