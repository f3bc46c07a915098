import { App, expect, test } from './app'

/** An idea whose instructions have nine pages. */
const van = '/ideas/8ef02155-bbe7-5d76-850e-ff3222958372'

async function startBuilding(app: App): Promise<void> {
  await app.visiblePage.getByRole('button', { name: /building/ }).tap()
  await expect(app.visiblePage.getByTestId('instructionsScreen')).toBeVisible()
}

test('a user builds an idea page by page, sees where the parts lie in their pile, and continues offline', async ({
  app,
  page,
  context,
}) => {
  test.slow()
  await app.open()
  await app.seedPile('03')
  await app.open(van)
  await startBuilding(app)
  await expect(app.heading('Page 1/9')).toBeVisible()
  // Waits until the page has stopped sliding in.
  await app.button('Next page').tap({ trial: true })
  const nextButtonBox = await app.button('Next page').boundingBox()

  // Pages can be turned by swipe, by button and by keyboard.
  await app.swipe('left')
  await expect(app.heading('Page 2/9')).toBeVisible()
  await app.button('Next page').tap()
  await expect(app.heading('Page 3/9')).toBeVisible()
  await page.keyboard.press('ArrowLeft')
  await expect(app.heading('Page 2/9')).toBeVisible()
  await app.swipe('right')
  await app.swipe('right')
  await expect(app.heading('Page 1/9')).toBeVisible()

  // If the user touches page 2 while it is still sliding in, and hardly moves the finger, the app stays on
  // page 2.
  await app.swipe('left')
  await app.swipe('left', { distancePx: 40, holdMs: 100 })
  await expect(app.heading('Page 2/9')).toBeVisible()
  await app.swipe('right')
  await expect(app.heading('Page 1/9')).toBeVisible()

  // Tapping a part shows where it lies in the user's own photo.
  const part = app.visiblePage.getByTestId('stavlinPartCell').first()
  await part.tap()
  await expect(part).toHaveAttribute('aria-pressed', 'true')
  await expect(app.visiblePage.getByRole('img', { name: 'Photo of your parts' }).first()).toBeInViewport()
  // Enlarging the photo raises the resolution of the frames around its parts. The next page shows the photo
  // at its normal size again.
  const frames = app.visiblePage.locator('[data-page]:not([inert]) canvas')
  const resolution = () => frames.evaluate((canvas: HTMLCanvasElement) => canvas.width)
  const normalResolution = await resolution()
  const { width, height } = page.viewportSize()!
  await page.mouse.dblclick(width / 2, height / 2)
  await expect.poll(resolution).toBeGreaterThan(normalResolution)
  await page.keyboard.press('ArrowRight')
  await expect(app.heading('Page 2/9')).toBeVisible()
  await expect.poll(resolution).toBe(normalResolution)
  await page.keyboard.press('ArrowLeft')
  await part.tap()
  await expect(app.visiblePage.getByRole('img', { name: 'Page 1' })).toBeInViewport()

  await app.heading('Page 1/9').tap()
  await app.pressBack()
  await app.heading('Page 1/9').tap()
  await app.button('Page 6').tap()
  await expect(app.heading('Page 6/9')).toBeVisible()
  // Waits until the prompt to take a photo has slid in, because it moves the Back button down.
  await app.visiblePage.getByText('Done? Take a photo of it!').tap({ trial: true })

  await page.evaluate(() => navigator.serviceWorker.ready)
  await context.setOffline(true)
  // Waits until the offline message has slid in, because it moves the Back button.
  const offline = page.getByText('No Internet. Reconnecting…')
  await offline.tap({ trial: true })
  await app.button('Next page').tap()
  await app.button('Back').tap()
  await startBuilding(app)
  await expect(app.heading('Page 7/9')).toBeVisible()
  await app.button('Next page').tap()
  await expect(app.heading('Page 8/9')).toBeVisible()
  await app.reload()
  await expect(app.heading('Page 8/9')).toBeVisible()
  await expect(app.visiblePage.getByRole('img', { name: 'Page 8' })).toBeInViewport()

  await context.setOffline(false)
  await expect(offline).toBeHidden()
  await app.button('Back').tap()
  await startBuilding(app)
  await expect(app.heading('Page 8/9')).toBeVisible()
  // Flying bricks celebrate the finished build, once and only briefly.
  const flyingBricks = app.visiblePage.locator('[aria-hidden] > img[src*="/pictures/parts/"]')
  await expect(flyingBricks).toHaveCount(0)
  const bricksAppear = flyingBricks.first().waitFor()
  await app.button('Next page').tap()
  await bricksAppear
  await expect(app.visiblePage.getByText('Ta-da!')).toBeVisible()
  await expect(app.button('Next page')).toBeDisabled()
  // The last page shows no parts, but its "Next page" button must stay in place. Otherwise one tap too many
  // would press something else.
  expect(await app.button('Next page').boundingBox()).toEqual(nextButtonBox)

  // The celebration isn't repeated when the user returns from taking the photo.
  await app.visiblePage.getByText('Done? Take a photo of it!').tap()
  await expect(page.getByTestId('instructionsScreen')).toBeHidden()
  await app.pressBack()
  await expect(app.visiblePage.getByText('Ta-da!')).toBeVisible()
  expect(await flyingBricks.filter({ visible: true }).count()).toBe(0)
})

test('opened offline, the app shows what it has cached, and the user can finish their build', async ({
  app: onlineApp,
  page,
  context,
}) => {
  test.slow()
  await onlineApp.open()
  await onlineApp.seedPocket('01')
  await onlineApp.seedPile('03')
  await page.evaluate(() => navigator.serviceWorker.ready)
  await onlineApp.open(van)
  const name = await onlineApp.visiblePage.getByTestId('ideaScreenTitle').innerText()
  await startBuilding(onlineApp)
  await onlineApp.button('Next page').tap()
  await expect(onlineApp.heading('Page 2/9')).toBeVisible()
  // Waits until all pictures of the instructions are cached.
  await onlineApp.waitForNetworkIdle()

  await context.setOffline(true)
  const app = new App(await context.newPage())
  await page.close()
  await app.open()
  await expect(app.page.getByText('No Internet. Reconnecting…')).toBeVisible()
  await app.selectTab('Workshop')
  await expect(app.visiblePage.getByText(/^\d+ bricks$/).first()).toBeVisible()
  await app.page.getByRole('tab', { name: 'Pockets' }).tap()
  await app.tapButton('Explore')
  await expect(app.visiblePage.getByTestId(/^pmScansFeedScan_/)).toHaveCount(1)
  // The message that the app is offline is enough: the page shows no error of its own.
  await expect(app.page.getByRole('alert')).toHaveCount(0)
  await app.button('Back').tap()
  await app.selectTab('Feed')
  await expect(app.visiblePage.getByText('You’re offline')).toBeVisible()

  await app.selectTab('Ideas')
  const idea = app.visiblePage.getByTestId('ideasScreenIdeasList').first()
  await expect(idea).toContainText(name)
  await idea.tap()
  await startBuilding(app)
  for (let number = 3; number <= 9; number++) {
    await app.button('Next page').tap()
    const picture = app.visiblePage.getByRole('img', { name: `Page ${number}` })
    await expect(picture).toBeInViewport()
    expect(await picture.evaluate((image: HTMLImageElement) => image.decode())).toBeUndefined()
  }
  await expect(app.visiblePage.getByText('Ta-da!')).toBeVisible()
  await expect(app.page.getByRole('alert')).toHaveCount(0)

  await context.setOffline(false)
  await expect(app.page.getByText('No Internet. Reconnecting…')).toBeHidden()

  // The idea's page shows how many of the van's bricks are in the scan. Offline, the app can't know this for
  // a new scan, and must not show the old scan's number.
  const match = app.visiblePage.getByText(/^\d+\/\d+\s·/)
  await app.open(van)
  await expect(match).toBeVisible()
  await app.button('Back').tap()
  await expect(app.tabBar).toBeVisible()
  await app.seedPile('01')
  // Waits until the app has loaded the new scan.
  await app.waitForNetworkIdle()
  await context.setOffline(true)
  await app.open(van)
  await expect(app.visiblePage.getByTestId('ideaScreenTitle')).toHaveText(name)
  await expect(app.visiblePage.getByRole('alert')).toBeVisible()
  await expect(match).toBeHidden()
})

test('instructions that fail to load say so, and load by themselves once the network is back', async ({
  app,
  page,
}) => {
  await app.open(van)
  // Aborts only the request that loads the instructions. The idea's screen sends the same request with
  // `first: 1` to count the pages.
  await page.route('**/graphql', (route) =>
    route.request().postData()?.includes('"first":999') ? route.abort() : route.continue(),
  )
  await startBuilding(app)
  await expect(app.visiblePage.getByRole('alert')).toContainText('Something went wrong')
  await page.unroute('**/graphql')
  await expect(app.heading('Page 1/9')).toBeVisible()
})
