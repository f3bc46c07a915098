import { AxeBuilder } from '@axe-core/playwright'
import type { Page } from '@playwright/test'
import { expect, test } from './app'

test('every component has a name, a role and, for those who ask for it, strong contrast', async ({
  app,
  page,
}) => {
  await page.emulateMedia({ contrast: 'more', reducedMotion: 'reduce' })
  await app.open('/dev/showcase')
  await expect(app.visiblePage.getByText('UI Kit Preview')).toBeVisible()
  // A pressed look passes, and what is done may step back.
  const { violations } = await new AxeBuilder({ page }).exclude('[data-pressed]').analyze()
  expect(violations.map(({ id, nodes }) => [id, ...nodes.map((node) => node.html)])).toEqual([])
})

test('found parts are seen clearly, all else through a veil', async ({ app }) => {
  await app.open('/dev/showcase?section=Parts and scans')
  const veilAt = (x: number, y: number) =>
    app.visiblePage
      .locator('canvas')
      .last()
      .evaluate(
        (canvas: HTMLCanvasElement, [x, y]) => {
          const [left, top] = [Math.floor(x * canvas.width), Math.floor(y * canvas.height)]
          return canvas.getContext('2d')!.getImageData(left, top, 1, 1).data[3]
        },
        [x, y] as const,
      )
  await expect.poll(() => veilAt(0.01, 0.01)).toBe(153)
  await expect.poll(() => veilAt(0.25, 0.53)).toBe(0)
})

test('sheets, menus and dialogs give a result, and the focus back', async ({ app, page }) => {
  await app.open('/dev/showcase?section=Sheets, menus, dialogs')
  const answer = page.getByTestId('answer')

  const opener = page.getByRole('button', { name: 'Sheet', exact: true })
  await opener.press('Enter')
  await expect(page.getByRole('dialog', { name: 'Size' })).toBeFocused()
  await page.keyboard.press('Tab')
  await expect(page.getByRole('button', { name: 'Any size' })).toBeFocused()
  await page.getByRole('button', { name: 'Small' }).press('Enter')
  await expect(answer).toHaveText('→ Small')
  await expect(opener).toBeFocused()

  await page.getByRole('button', { name: 'Action menu', exact: true }).tap()
  await page.getByTestId('stavlinBottomMenuCloseButton').last().tap()
  await expect(answer).toHaveText('→ undefined')

  const question = page.getByRole('alertdialog', { name: 'Delete pocket?' })
  await page.getByRole('button', { name: 'Dialog', exact: true }).tap()
  await expect(question).toBeFocused()
  await page.keyboard.press('Escape')
  await expect(question).toHaveCount(0)
  await expect(answer).toHaveText('→ false')

  // Back closes what lies over the page, and only that.
  await page.getByRole('button', { name: 'Dialog', exact: true }).tap()
  await expect(question).toBeVisible()
  await app.pressBack()
  await expect(question).toHaveCount(0)
  await expect(opener).toBeVisible()

  // The second tap of a hasty finger doesn't close what the first has opened.
  await page.getByRole('button', { name: 'Dialog', exact: true }).dblclick()
  await expect(page.locator('[data-closing]')).toHaveCount(0)
  await expect(question).toBeVisible()
  await page.keyboard.press('Escape')

  // Nor does it reach what the first has uncovered.
  const { x, y } = (await opener.boundingBox())!
  await opener.press('Enter')
  await expect(page.getByRole('dialog', { name: 'Size' })).toBeVisible()
  await page.mouse.dblclick(x + 10, y + 10)
  await expect(page.getByRole('dialog', { name: 'Size' })).toHaveCount(0)
})

test('a sheet is drawn down by its content, unless that has to scroll first', async ({ app, page }) => {
  await app.open('/dev/showcase?section=Sheets, menus, dialogs')
  await page.getByRole('button', { name: 'Tall sheet with a list' }).tap()
  const sheet = page.getByRole('dialog', { name: 'Parts' })
  const lastRow = sheet.getByRole('button', { name: '×40' })
  const firstRow = sheet.getByRole('button', { name: /2 × 1 ×1$/ })
  await expect(sheet).toBeFocused()
  await firstRow.tap({ trial: true }) // it has arrived

  await swipe(page, 700, 300)
  await expect(firstRow).not.toBeInViewport()
  await swipe(page, 300, 330)
  await expect(sheet).toBeVisible()

  await lastRow.scrollIntoViewIfNeeded()
  await firstRow.scrollIntoViewIfNeeded()
  await swipe(page, 200, 700)
  await expect(sheet).toHaveCount(0)
  await expect(page.getByTestId('answer')).toHaveText('→ undefined')
})

async function swipe(page: Page, from: number, to: number): Promise<void> {
  const finger = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', y?: number) =>
    finger.send('Input.dispatchTouchEvent', { type, touchPoints: y === undefined ? [] : [{ x: 195, y }] })
  await touch('touchStart', from)
  for (let step = 1; step <= 8; step++) await touch('touchMove', from + ((to - from) * step) / 8)
  await touch('touchEnd')
}

test('a long list keeps its place, whatever happens above it', async ({ app, page }) => {
  await app.open('/dev/showcase?section=Lists')
  const list = page.getByTestId('longList')
  const scrollBy = (way: number) => list.evaluate((element, top) => element.scrollBy({ top }), way)
  const row = (number: number) => list.getByRole('listitem').nth(number)
  const seen = list.locator('li').filter({ hasText: /^2 × 415$/ })
  const place = async () => Math.round((await seen.boundingBox())!.y)

  await expect(row(0)).toBeVisible()
  await scrollBy(700)
  await expect(seen).toBeInViewport()
  const before = await place()

  // A row above grows.
  const grow = (element: Element) => ((element.firstElementChild as HTMLElement).style.height = '140px')
  await list.locator('li[data-key="11"]').evaluate(grow)
  await expect.poll(() => list.evaluate((element) => element.scrollTop)).toBeGreaterThan(760)
  expect(await place()).toBe(before)

  // Another tab is looked at meanwhile.
  await app.selectTab('Puzzles')
  await app.selectTab('Ideas')
  await expect(seen).toBeInViewport()
  expect(await place()).toBe(before)

  // Whoever moves by keyboard isn't lost when the list is scrolled on.
  await seen.evaluate((element: HTMLElement) => {
    element.tabIndex = -1
    element.focus()
  })
  await scrollBy(2500)
  await expect(seen).not.toBeInViewport()
  await expect(seen).toBeFocused()
  await expect(list.locator('li[data-key="16"]')).toBeAttached()
  await expect(list.locator('li[data-key="13"]')).toHaveCount(0)
})

test('a picture fades in when it comes, but not when its tab is shown again', async ({ app, page }) => {
  await page.addInitScript(() => {
    const fades = new Map<EventTarget, number>()
    addEventListener('animationstart', ({ target, animationName }) => {
      if (target instanceof HTMLImageElement && animationName.includes('appear'))
        fades.set(target, (fades.get(target) ?? 0) + 1)
    })
    Object.assign(window, { mostFades: () => Math.max(0, ...fades.values()) })
  })
  await page.route('**/pictures/people/**', async (route) => {
    await page.waitForTimeout(300)
    await route.continue()
  })
  const mostFades = () => page.evaluate<number>('mostFades()')
  await app.openPage('/leaderboard', {}, 'profile')
  await expect.poll(mostFades).toBe(1)

  await app.selectTab('Ideas')
  await app.selectTab('Profile')
  await expect(app.visiblePage.locator('img').first()).toBeVisible()
  await page.evaluate(() => new Promise((drawn) => requestAnimationFrame(drawn)))
  expect(await mostFades()).toBe(1)
})

test('a photo grows between two fingers, is moved by one, and is whole again after a double tap', async ({
  app,
  page,
}) => {
  await app.open('/dev/showcase?section=Parts and scans')
  const photo = app.visiblePage.locator('[class*=zoomed] > img')
  // Pictures that come late move what stands below them.
  await app.waitForNetworkIdle()
  await photo.scrollIntoViewIfNeeded()
  await expect(photo).toBeVisible()
  const { x, y, width, height } = (await photo.boundingBox())!
  const widthNow = async () => (await photo.boundingBox())!.width / width
  const browser = await page.context().newCDPSession(page)
  const middle = { x: x + width / 2, y: y + height / 2 }
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...apart: readonly number[]) =>
    browser.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: apart.map((by, id) => ({ x: middle.x + by, y: middle.y, id })),
    })
  await touch('touchStart', -20, 20)
  await touch('touchMove', -40, 40)
  await touch('touchEnd')
  expect(await widthNow()).toBeCloseTo(2, 1)
  const { x: before } = (await photo.boundingBox())!
  await touch('touchStart', 0)
  await touch('touchMove', 30)
  await touch('touchEnd')
  expect((await photo.boundingBox())!.x).toBeCloseTo(before + 30, 0)

  await page.touchscreen.tap(middle.x, middle.y)
  await page.touchscreen.tap(middle.x, middle.y)
  await expect.poll(widthNow).toBeCloseTo(1, 1)
})
