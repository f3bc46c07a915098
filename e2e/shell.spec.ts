import { AxeBuilder } from '@axe-core/playwright'
import { sitePages } from '../src/app/links/site-pages'
import { expect, test } from './app'
import { photoPath } from './camera'

test('each tab keeps its own pages and scroll positions', async ({ app, page }) => {
  await app.open()
  await app.selectTab('Workshop')
  await app.tapNotification('https://our.site/dev/showcase')
  await expect(app.heading('UI Kit Preview')).toBeVisible()
  await app.visiblePage.evaluate((page) => page.scrollTo(0, 1000))

  await app.selectTab('Puzzles')
  await expect(app.visiblePage).toContainText('Puzzles')
  await app.tab('Workshop').dblclick()
  await expect.poll(() => app.visiblePage.evaluate((page) => page.scrollTop)).toBe(1000)

  // Tapping the selected tab returns to its first page, unless it is the second tap of a double tap.
  await page.waitForTimeout(500)
  await app.selectTab('Workshop')
  await expect(app.heading('Workshop')).toBeVisible()
})

test('on a slow phone, the previous tab ignores taps until the new one appears', async ({ app }) => {
  await app.open()
  const idea = app.visiblePage.getByTestId('ideasScreenIdeasList').first()
  await idea.evaluate(async (element: HTMLElement) => {
    document.querySelector<HTMLElement>('[data-tab=network]')!.click()
    // The tab bar has rendered after the microtasks, the new page only later.
    await new Promise<void>((resolve) => queueMicrotask(resolve))
    element.click()
  })
  await expect(app.tab('Feed')).toHaveAttribute('aria-current', 'page')
  await app.waitForNetworkIdle()
  await expect(app.heading('Feed')).toBeVisible()
})

test('Back goes through pages and tabs before it leaves the app', async ({ app, page }) => {
  await page.goto('/about')
  await app.open()
  await app.selectTab('Workshop')
  await app.tapNotification('https://our.site/dev/showcase')
  await app.tapButton('Colours')
  await expect(app.heading('Colours')).toBeVisible()
  await app.selectTab('Ideas')

  await app.pressBack()
  await expect(app.heading('Colours')).toBeVisible()
  await app.pressBack()
  await expect(app.heading('UI Kit Preview')).toBeVisible()
  await app.pressForward()
  await expect(app.heading('Colours')).toBeVisible()
  await app.reload()
  await expect(app.heading('Colours')).toBeVisible()
  await app.pressBack()
  await app.pressBack()
  await expect(app.heading('Workshop')).toBeVisible()
  await app.pressBack()
  await expect(page).toHaveURL(/\/about$/)
})

test('Back ignores what the user did on a page of the website that was open within the app', async ({
  app,
  page,
}) => {
  await app.open()
  await app.selectTab('Profile')
  await page.getByTestId('userProfileSwitcherIdeasKey').tap()
  await app.tapButton('Submit an idea')
  const form = page.getByRole('dialog').frameLocator('iframe')
  await form.getByLabel('Photo').setInputFiles(photoPath('01'))
  await form.getByLabel('What is it called?').fill('Boat')
  // Retried, because the first taps may miss while the sheet is still moving.
  await expect(() => form.getByRole('radio', { name: 'Ships' }).check()).toPass()
  await form.getByLabel('How many parts').fill('42')

  // A half-completed form is still there after closing and reopening it.
  await app.pressBack()
  await expect(page.getByRole('dialog')).toBeHidden()
  await app.tapButton('Submit an idea')
  await expect(form.getByLabel('What is it called?')).toHaveValue('Boat')
  await expect(form.getByRole('radio', { name: 'Ships' })).toBeChecked()
  await expect(form.locator('.photo img')).toBeVisible()
  const submit = form.getByRole('button', { name: 'Submit' })
  await submit.tap()
  await form.getByRole('link', { name: 'Submit another one' }).tap()
  await expect(submit).toBeVisible()
  await expect(form.getByLabel('What is it called?')).toHaveValue('')
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).tap()

  // The new idea appears in the profile, and can be deleted there.
  await page.getByTestId('ideaCell').filter({ hasText: 'Boat' }).tap()
  await app.tapButton('More...')
  await page.getByRole('button', { name: 'Delete idea' }).tap()
  await expect(page.getByTestId('userProfileScreen')).toBeVisible()
  await expect(page.getByTestId('ideaCell')).toHaveCount(0)

  await page.getByTestId('myProfileSettingsButton').tap()
  await app.tapButton('About the app')
  await expect(app.heading('Stavlin')).toBeVisible()
  await app.pressBack()
  await expect(app.heading('Settings')).toBeVisible()
  await app.pressBack()
  await expect(page.getByTestId('userProfileScreen')).toBeVisible()
})

test('Back works while a page still slides in, and returns the focus', async ({ app }) => {
  await app.open('/dev/showcase')
  const row = app.button('Buttons')
  await row.focus()
  await row.press('Enter')
  await expect(app.visiblePage.getByRole('heading', { level: 1 })).toBeFocused()
  await app.pressBack()
  await expect(row).toBeFocused()
  await expect(app.page.locator('main > section').filter({ visible: true })).toHaveCount(1)
  expect(await app.visiblePage.boundingBox()).toMatchObject({ x: 0, y: 0 })
})

test('swiping right at the start of a row does not leave the page', async ({ app, page }) => {
  await app.open('/ideas/8ef02155-bbe7-5d76-850e-ff3222958372')
  await expect(app.heading('Beach Van')).toBeVisible()
  await app.swipe('right', { distancePx: 300 })
  // Waits long enough to notice if the swipe leads back after all.
  await page.waitForTimeout(500)
  await expect(app.heading('Beach Van')).toBeVisible()

  await app.button('Back').tap()
  await app.selectTab('Workshop')
  await expect(app.button('Scan for a quick play')).toBeVisible()
  await app.swipe('right', { distancePx: 300 })
  await page.waitForTimeout(500)
  await expect(app.button('Scan for a quick play')).toBeVisible()
})

test('when the browser has animated Back by itself, the app does not animate it again', async ({ app }) => {
  await app.open('/dev/showcase')
  await app.tapButton('Buttons')
  await expect(app.heading('Buttons')).toBeVisible()
  await expect(app.page.locator('main > section').filter({ visible: true })).toHaveCount(1)
  const runningSlides = await app.page.evaluate(async () => {
    const { step, place } = history.state as { step: number; place: unknown }
    const state = { step: step - 1, place }
    dispatchEvent(new PopStateEvent('popstate', { state, hasUAVisualTransition: true }))
    await new Promise((resolve) => requestAnimationFrame(resolve))
    return [...document.querySelectorAll('main > section')]
      .flatMap((page) => page.getAnimations())
      .filter(({ effect }) => (effect as KeyframeEffect).getKeyframes().some((frame) => 'translate' in frame))
      .filter(({ playState }) => playState === 'running').length
  })
  expect(runningSlides).toBe(0)
  await expect(app.heading('UI Kit Preview')).toBeVisible()
})

test('a link opens its page, and Back leads from there to the tabs', async ({ app, page }) => {
  await app.open('/?deep_link_value=/ideas/8ef02155-bbe7-5d76-850e-ff3222958372')
  await expect(page).toHaveURL('/')
  await expect(app.tabBar).toBeHidden()
  await app.visiblePage.getByRole('button', { name: 'Back' }).tap()
  await expect(app.heading('Feed')).toBeVisible()
  await expect(app.tab('Feed')).toHaveAttribute('aria-current', 'page')
})

test('a link to a page of the website opens it, including the query', async ({ app, page, context }) => {
  await app.open()
  const survey = /\/survey\?from=mail$/
  // The survey opens in a new window. If the browser blocks the window, because the user hasn't tapped
  // before, the survey replaces the app.
  const surveyOpens = Promise.any([
    context.waitForEvent('page').then((newPage) => newPage.waitForURL(survey)),
    page.waitForURL(survey),
  ])
  await page.goto(`/?deep_link_value=${encodeURIComponent('/survey?from=mail')}`)
  await surveyOpens
})

test('the licences of packages and fonts can be read on the site, also once the app is installed', async ({
  app,
  page,
}) => {
  await app.open()
  await page.evaluate(() => navigator.serviceWorker.ready)
  await page.goto('/licences.txt')
  for (const name of ['react', '@fontsource-variable/inter', 'workbox-core'])
    await expect(page.locator('body')).toContainText(new RegExp(`^${name}$`, 'm'))
})

test('the pages of the website fit on a small phone, even with a font twice as large', async ({ page }) => {
  await page.setViewportSize({ width: 360, height: 640 })
  for (const name of sitePages) {
    await page.goto(`/${name}?lang=de`)
    await page.evaluate(() => (document.documentElement.style.fontSize = '200%'))
    expect(await page.evaluate(() => document.documentElement.scrollWidth), name).toBe(360)
  }
  await page.goto('/about?lang=ru')
  await page.evaluate(() => (document.documentElement.style.fontSize = '200%'))
  await expect(page.getByRole('link', { name: 'Открыть приложение' })).toBeInViewport({ ratio: 1 })
})

test('the first page and the tab bar are accessible', async ({ app, page }) => {
  await page.emulateMedia({ contrast: 'more' })
  await app.open()
  await expect(app.tabBar).toBeVisible()
  await expect(app.tabBar).toHaveCSS('opacity', '1')
  expect((await new AxeBuilder({ page }).analyze()).violations).toEqual([])
})

test.describe('on a wide window', () => {
  test.use({ viewport: { width: 1000, height: 800 }, isMobile: false, hasTouch: false })

  test('the app is shown in the frame of a phone', async ({ app, page }) => {
    await app.open()
    expect(await page.locator('body').boundingBox()).toEqual({ x: 210.5, y: 14, width: 579, height: 772 })
    expect(await app.visiblePage.boundingBox()).toEqual({ x: 211.5, y: 15, width: 577, height: 770 })
  })

  test('a row that continues to the right has a scroll bar for the mouse', async ({ app }) => {
    await app.open()
    const groups = app.visiblePage.getByRole('button', { name: 'Ships' }).locator('..')
    expect(await groups.evaluate((row) => row.scrollWidth - row.clientWidth)).toBeGreaterThan(0)
    await expect(groups).toHaveCSS('scrollbar-width', 'auto')
  })
})

test.describe('on a German phone', () => {
  test.use({ locale: 'de-DE' })

  test('the app speaks German from its first screen on, and offline after the first visit', async ({
    app,
    page,
    context,
  }) => {
    await app.open()
    await expect(app.tabBar.getByRole('button', { name: 'Ideen' })).toBeVisible()
    const isLanguageCached = async () => {
      const cachedRequests = (await caches.has('assets')) ? await (await caches.open('assets')).keys() : []
      return cachedRequests.some(({ url }) => url.includes('/de-'))
    }
    await expect.poll(() => page.evaluate(isLanguageCached), { timeout: 30_000 }).toBe(true)
    const devTools = await context.newCDPSession(page)
    await devTools.send('Network.clearBrowserCache')
    await context.setOffline(true)
    await app.reload()
    await expect(app.tabBar.getByRole('button', { name: 'Ideen' })).toBeVisible()
  })
})

test('the second of two quick taps does not press a button that the first one has brought', async ({
  app,
  page,
}) => {
  const devTools = await page.context().newCDPSession(page)
  await devTools.send('Animation.enable')
  /** Taps twice. The second tap starts just before the animations end, and ends just after. */
  const tapTwice = async (x: number, y: number) => {
    await devTools.send('Animation.setPlaybackRate', { playbackRate: 0 })
    await page.touchscreen.tap(x, y)
    await page.evaluate(() => {
      for (const animation of document.getAnimations()) {
        animation.pause()
        animation.currentTime = 290
      }
    })
    await devTools.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x, y: y + 10 }] })
    await devTools.send('Animation.setPlaybackRate', { playbackRate: 1 })
    await page.evaluate(() => document.getAnimations().forEach((animation) => animation.play()))
    await page.waitForTimeout(50)
    await devTools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
    await page.waitForTimeout(100)
  }

  // The user taps an idea in the list. On the page that opens, a button lies at the same position.
  await app.open()
  await expect(app.visiblePage.getByTestId('ideasScreenIdeasList').first()).toBeVisible()
  const start = app.visiblePage.getByRole('button', { name: 'Start building' })
  // A busy phone may report the second tap only after the page has opened. The timestamp still tells when the
  // finger touched the screen.
  const timestamp = Date.now() / 1000 + 0.1
  await page.touchscreen.tap(30, 790)
  await expect(start).toBeVisible()
  await page.waitForTimeout(400)
  const touchPoints = [{ x: 30, y: 800 }]
  await devTools.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints, timestamp })
  await devTools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  await page.waitForTimeout(400)
  await expect(page.getByTestId('instructionsScreen')).toHaveCount(0)
  await app.button('Back').tap()
  await expect(start).toHaveCount(0)
  await page.waitForTimeout(400)

  await tapTwice(30, 790)
  await start.tap({ trial: true })
  await page.touchscreen.tap(30, 800)
  await expect(page.getByTestId('instructionsScreen')).toBeVisible()

  // A tap far from the previous one takes effect, even while the page is still moving. So does a swipe.
  await app.button('Back').tap()
  await page.touchscreen.tap(30, 800)
  await expect(app.heading(/^Page 1/)).toBeVisible()
  await app.swipe('left')
  await expect(app.heading(/^Page 2/)).toBeVisible()

  // The review of a pocket changes to its next step without an animation. The second of two quick taps must
  // not press a button of that step.
  const scanId = await app.seedPocket('01')
  await app.openPage('/scanEdit', { scanId })
  await expect(app.heading('Bounding boxes')).toBeVisible()
  await app.visiblePage.getByRole('button', { name: 'Next' }).tap({ trial: true })
  await tapTwice(195, 800)
  await expect(app.heading('Shapes')).toBeVisible()
})
