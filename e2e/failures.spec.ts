import { expect, test } from './app'

test('the app starts offline, and notices when the network is back', async ({ app, page }) => {
  await app.open()
  await page.evaluate(() => navigator.serviceWorker.ready)
  await page.context().setOffline(true)
  await app.reload()
  await expect(page.getByText('No Internet. Reconnecting…')).toBeVisible()
  await app.selectTab('Ideas')
  await expect(app.heading('Ideas')).toBeVisible()

  await page.context().setOffline(false)
  await expect(page.getByText('No Internet. Reconnecting…')).toBeHidden()
})

test('once the network is back, a page that is still loading shows no error', async ({ app, page }) => {
  await page.route('**/graphql', (route) => route.abort())
  await app.openPage('/leaderboard', {}, 'profile')
  await expect(app.visiblePage.getByText('You’re offline')).toBeVisible()
  await page.route('**/graphql', (route) =>
    route.request().postData()?.includes('GetLeaderBoard') ? undefined : route.continue(),
  )
  const shownText = await page.waitForFunction(() => {
    const text = document.body.innerText
    return !text.includes('Reconnecting') && text
  })
  expect(await shownText.jsonValue()).not.toContain('Failed to load')
})

test('when the pockets fail to load, no page claims that there are none', async ({ app, page }) => {
  await app.open()
  const scanId = await app.seedPocket('01', { scan_number: 6 })
  await app.selectTab('Workshop')
  await expect(app.visiblePage.getByText('21')).toBeAttached()
  for (const operation of ['PomScansSummary', 'GetLeaderBoard'])
    await app.mockOperation(operation, (route) => route.fulfill({ status: 500 }))

  await app.openPage('/workshopParts', {})
  await expect(app.heading('All groups')).toBeVisible()
  await expect(app.heading('0 parts')).toHaveCount(0)

  await app.openPage('/userProfileScreen', { source: 'profile' }, 'profile')
  await expect(app.visiblePage.getByText('Later')).toBeVisible()
  await expect(app.visiblePage.getByText(/scan bricks to start/i)).toHaveCount(0)

  await app.openPage('/pocketEditSuccess', { scanId })
  await expect(app.visiblePage.getByRole('alert')).toContainText('Something went wrong')
  await page.unrouteAll()
  await app.tapButton('Try again')
  await expect(app.heading("You've crafted your first pocket")).toBeVisible()
})

test('the app works in a browser that refuses to store anything', async ({ app, page }) => {
  await page.addInitScript(() => {
    const refuse = () => {
      throw new DOMException('Access is denied for this document', 'SecurityError')
    }
    Object.defineProperty(window, 'localStorage', { get: refuse })
  })
  await app.open()
  await expect(app.heading('Workshop')).toBeVisible()
})

test.describe('before the app has been cached for offline use', () => {
  test.use({ serviceWorkers: 'block' })

  test('a page that fails to load says so, and the user can try again', async ({ app, page }) => {
    await page.route('**/workshop-route*.js', (route) => route.abort())
    await app.open()
    await app.selectTab('Workshop')
    await expect(page.getByRole('alert')).toContainText('Something went wrong')
    await page.unroute('**/workshop-route*.js')
    await page.getByRole('button', { name: 'Try again' }).tap()
    await expect(app.heading('Workshop')).toBeVisible()
  })

  test('Back works while the app is still loading its first page', async ({ app, page }) => {
    await app.openPage('/accountScreenScreen', {}, 'profile')
    await page.route('**/account-page*.js', () => {})
    await page.reload({ waitUntil: 'commit' })
    await expect(page.locator('main')).toBeAttached()
    await app.pressBack()
    await expect(page.locator('#splash')).toHaveCount(0)
    await expect(app.tab('Profile')).toHaveAttribute('aria-current', 'page')
  })

  test('when a new version has replaced the file of a language, the app updates and stays on the same page', async ({
    app,
    page,
  }) => {
    await app.openPage('/accountScreenScreen', {}, 'profile')
    await page.route('**/assets/de-*.js', (route) => route.fulfill({ status: 404 }), { times: 1 })
    await page.route('**/?newest', (route) =>
      route.fulfill({ body: '<script type="module" src="/assets/index-newer.js"></script>' }),
    )
    await app.visiblePage.getByRole('button', { name: 'Language' }).tap()
    await page.getByRole('button', { name: 'Deutsch' }).tap()
    await expect(app.visiblePage.getByRole('button', { name: 'Sprache' })).toBeVisible()
  })

  test('texts appear only in the app’s own font, however late it loads', async ({ app, page }) => {
    await page.route('**/*.woff2', (route) => {
      setTimeout(() => void route.continue().catch(() => {}), 1000)
    })
    const hasFontFor = (text: string) =>
      page.evaluate((text) => document.fonts.check('1em "Inter Variable"', text), text)
    await app.openPage('/accountScreenScreen', {}, 'profile')
    expect(await hasFontFor('Language')).toBe(true)
    await app.visiblePage.getByRole('button', { name: 'Language' }).tap()
    await page.getByRole('button', { name: 'Русский' }).tap()
    await expect(app.visiblePage.getByRole('button', { name: 'Язык' })).toBeVisible()
    expect(await hasFontFor('Язык')).toBe(true)
  })

  test('an app that fails to load at all says so, and the user can try again', async ({ app, page }) => {
    await page.route('**/assets/index*.js', (route) => route.abort())
    await page.goto('/')
    await expect(page.getByText('Something went wrong')).toBeVisible()
    await page.unroute('**/assets/index*.js')
    await page.getByRole('link', { name: 'Try again' }).tap()
    await expect(app.heading('Workshop')).toBeVisible()
  })
})

test('a browser that is too old for the app shows which versions will do', async ({ page }) => {
  await page.addInitScript(() => {
    Reflect.deleteProperty(Navigator.prototype, 'userActivation')
    Reflect.deleteProperty(AbortSignal, 'timeout')
  })
  await page.goto('/')
  await expect(page.getByRole('alert')).toBeAttached()
  await expect(page.getByText('Stavlin needs at least')).toBeVisible()
})

test('a feed that could not be refreshed also shows the error at its end', async ({ app, page }) => {
  await app.open()
  await app.selectTab('Feed')
  await expect(app.visiblePage.getByRole('listitem').first()).toBeVisible()
  await page.route('**/graphql', (route) => route.fulfill({ status: 500 }))
  await app.dragVertically(250, 560)

  const retry = app.visiblePage.getByRole('button', { name: 'Try again' })
  await expect(retry).toBeInViewport()
  await app.visiblePage.evaluate((feed) => feed.scrollTo(0, feed.scrollHeight))
  await expect(retry.last()).toBeInViewport()
  await page.unroute('**/graphql')
  await retry.last().tap()
  await expect(retry).toHaveCount(0)
})
