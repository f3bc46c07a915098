import { readFile } from 'node:fs/promises'
import { AxeBuilder } from '@axe-core/playwright'
import { expect, test } from './app'
import { photoPath } from './camera'

test('every component has a name and a role, and strong contrast for users who ask for it', async ({
  app,
  page,
}) => {
  await page.emulateMedia({ contrast: 'more', reducedMotion: 'reduce' })
  await app.open('/dev/showcase')
  await expect(app.visiblePage.getByText('UI Kit Preview')).toBeVisible()
  // Low contrast is acceptable while a control is pressed.
  const { violations } = await new AxeBuilder({ page }).exclude('[data-pressed]').analyze()
  expect(violations.map(({ id, nodes }) => [id, ...nodes.map((node) => node.html)])).toEqual([])
})

test('found parts are bright, and the rest of the photo is dimmed', async ({ app }) => {
  await app.open('/dev/showcase?section=Parts and scans')
  const readDimming = (x: number, y: number) =>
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
  await expect.poll(() => readDimming(0.01, 0.01)).toBe(153)
  const { pieces } = JSON.parse(await readFile(photoPath('02').replace('.jpg', '.json'), 'utf8')) as {
    pieces: { box: { left: number; top: number; right: number; bottom: number } }[]
  }
  const { left, top, right, bottom } = pieces[0]!.box
  await expect.poll(() => readDimming((left + right) / 2, (top + bottom) / 2)).toBe(0)
})

test('sheets, menus and dialogs return a result, and give the focus back', async ({ app, page }) => {
  await app.open('/dev/showcase?section=Sheets, menus, dialogs')
  const result = page.getByTestId('answer')

  const opener = page.getByRole('button', { name: 'Sheet', exact: true })
  await opener.press('Enter')
  await expect(page.getByRole('dialog', { name: 'Size' })).toBeFocused()
  await page.keyboard.press('Tab')
  await expect(page.getByRole('button', { name: 'Any size' })).toBeFocused()
  await page.getByRole('button', { name: 'Small' }).press('Enter')
  await expect(result).toHaveText('→ Small')
  await expect(opener).toBeFocused()

  await page.getByRole('button', { name: 'Action menu', exact: true }).tap()
  await page.getByTestId('stavlinBottomMenuCloseButton').last().tap()
  await expect(result).toHaveText('→ undefined')

  const dialog = page.getByRole('alertdialog', { name: 'Delete pocket?' })
  await page.getByRole('button', { name: 'Dialog', exact: true }).tap()
  await expect(dialog).toBeFocused()
  await page.keyboard.press('Escape')
  await expect(dialog).toHaveCount(0)
  await expect(result).toHaveText('→ false')

  // Back closes only the dialog, not the page below it.
  await page.getByRole('button', { name: 'Dialog', exact: true }).tap()
  await expect(dialog).toBeVisible()
  await app.pressBack()
  await expect(dialog).toHaveCount(0)
  await expect(opener).toBeVisible()

  // The second tap of a double tap must not close what the first one has opened.
  await page.getByRole('button', { name: 'Dialog', exact: true }).dblclick()
  await expect(page.locator('[data-closing]')).toHaveCount(0)
  await expect(dialog).toBeVisible()
  await page.keyboard.press('Escape')

  // The first tap closes the sheet. The second tap must not press the button that was below the sheet.
  const { x, y } = (await opener.boundingBox())!
  await opener.press('Enter')
  await expect(page.getByRole('dialog', { name: 'Size' })).toBeVisible()
  await page.mouse.dblclick(x + 10, y + 10)
  await expect(page.getByRole('dialog', { name: 'Size' })).toHaveCount(0)
})

test('a sheet can be closed by dragging its content down, unless that has to scroll first', async ({
  app,
  page,
}) => {
  await app.open('/dev/showcase?section=Sheets, menus, dialogs')
  await page.getByRole('button', { name: 'Tall sheet with a list' }).tap()
  const sheet = page.getByRole('dialog', { name: 'Parts' })
  const lastRow = sheet.getByRole('button', { name: '×40' })
  const firstRow = sheet.getByRole('button', { name: /2 × 1 ×1$/ })
  await expect(sheet).toBeFocused()
  await firstRow.tap({ trial: true }) // waits until the sheet has opened

  await app.dragVertically(700, 300)
  await expect(firstRow).not.toBeInViewport()
  await app.dragVertically(300, 330)
  await expect(sheet).toBeVisible()

  await lastRow.scrollIntoViewIfNeeded()
  await firstRow.scrollIntoViewIfNeeded()
  await app.dragVertically(200, 700)
  await expect(sheet).toHaveCount(0)
  await expect(page.getByTestId('answer')).toHaveText('→ undefined')
})

test('a long list keeps its scroll position, whatever happens above it', async ({ app, page }) => {
  await app.open('/dev/showcase?section=Lists')
  const list = page.getByTestId('longList')
  const scrollBy = (deltaY: number) => list.evaluate((element, top) => element.scrollBy({ top }), deltaY)
  const row = (number: number) => list.getByRole('listitem').nth(number)
  const watchedRow = list.locator('li').filter({ hasText: /^2 × 415$/ })
  const watchedRowY = async () => Math.round((await watchedRow.boundingBox())!.y)

  await expect(row(0)).toBeVisible()
  await scrollBy(700)
  await expect(watchedRow).toBeInViewport()
  const originalY = await watchedRowY()

  // A row above the visible ones grows. The visible rows must stay in place.
  const grow = (element: Element) => ((element.firstElementChild as HTMLElement).style.height = '140px')
  await list.locator('li[data-key="11"]').evaluate(grow)
  await expect.poll(() => list.evaluate((element) => element.scrollTop)).toBeGreaterThan(760)
  expect(await watchedRowY()).toBe(originalY)

  // The row also stays in place when the user opens another tab and returns.
  await app.selectTab('Puzzles')
  await app.selectTab('Ideas')
  await expect(watchedRow).toBeInViewport()
  expect(await watchedRowY()).toBe(originalY)

  // A focused row keeps the focus when the list is scrolled further.
  await watchedRow.evaluate((element: HTMLElement) => {
    element.tabIndex = -1
    element.focus()
  })
  await scrollBy(2500)
  await expect(watchedRow).not.toBeInViewport()
  await expect(watchedRow).toBeFocused()
  await expect(list.locator('li[data-key="16"]')).toBeAttached()
  await expect(list.locator('li[data-key="13"]')).toHaveCount(0)
})

test('a picture fades in when it has loaded, but not when its tab is shown again', async ({ app, page }) => {
  await page.addInitScript(() => {
    const fades = new Map<EventTarget, number>()
    addEventListener('animationstart', ({ target, animationName }) => {
      if (target instanceof HTMLImageElement && animationName.includes('appear'))
        fades.set(target, (fades.get(target) ?? 0) + 1)
    })
    Object.assign(window, { maxFades: () => Math.max(0, ...fades.values()) })
  })
  await page.route('**/pictures/people/**', async (route) => {
    await page.waitForTimeout(300)
    await route.continue()
  })
  const maxFades = () => page.evaluate<number>('maxFades()')
  await app.openPage('/leaderboard', {}, 'profile')
  await expect.poll(maxFades).toBe(1)

  await app.selectTab('Ideas')
  await app.selectTab('Profile')
  await expect(app.visiblePage.locator('img').first()).toBeVisible()
  await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(resolve)))
  expect(await maxFades()).toBe(1)
})

test('two fingers enlarge a photo, one finger moves it, and a double tap resets it', async ({
  app,
  page,
}) => {
  await app.open('/dev/showcase?section=Parts and scans')
  const photo = app.visiblePage.locator('[class*=zoomed] > img')
  // Waits until all pictures have loaded, because they move the content below them.
  await app.waitForNetworkIdle()
  await photo.scrollIntoViewIfNeeded()
  await expect(photo).toBeVisible()
  const { x, y, width, height } = (await photo.boundingBox())!
  const measureZoom = async () => (await photo.boundingBox())!.width / width
  const devTools = await page.context().newCDPSession(page)
  const center = { x: x + width / 2, y: y + height / 2 }
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...offsets: readonly number[]) =>
    devTools.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: offsets.map((offset, id) => ({ x: center.x + offset, y: center.y, id })),
    })
  await touch('touchStart', -20, 20)
  await touch('touchMove', -40, 40)
  await touch('touchEnd')
  expect(await measureZoom()).toBeCloseTo(2, 1)
  const { x: originalX } = (await photo.boundingBox())!
  await touch('touchStart', 0)
  await touch('touchMove', 30)
  await touch('touchEnd')
  expect((await photo.boundingBox())!.x).toBeCloseTo(originalX + 30, 0)

  await page.touchscreen.tap(center.x, center.y)
  await page.touchscreen.tap(center.x, center.y)
  await expect.poll(measureZoom).toBeCloseTo(1, 1)
})
