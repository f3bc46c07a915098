import { createECDH, randomBytes } from 'node:crypto'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Locator } from '@playwright/test'
import { GetOrCreateUserProfile } from '../src/core/session/operations.generated'
import { BlockUser, ToggleCraftLike, ToggleFollowUser } from '../src/features/community/operations.generated'
import { GetPublicUserCraft } from '../src/features/community/post/operations.generated'
import { DeleteUserCraft } from '../src/features/photo/operations.generated'
import { type App, expect, test } from './app'

const look = { width: 327, recreateAvatar: false }

const postOf = (app: App, author: string) =>
  app.visiblePage.getByRole('article').filter({ hasText: `@${author}` })

/** Its row in the feed. Others post meanwhile, and only what is near the screen is drawn. */
async function findInFeed({ visiblePage }: App, postId: string): Promise<Locator> {
  return scrollTo(visiblePage, visiblePage.locator(`[data-key="${postId}"]`))
}

async function scrollTo(shownPage: Locator, row: Locator): Promise<Locator> {
  while ((await row.count()) === 0) await shownPage.getByRole('article').last().scrollIntoViewIfNeeded()
  return row
}

/** Gives where the page is then; without `top` it stays there. */
function scroll({ visiblePage }: App, top?: number): Promise<number> {
  return visiblePage.evaluate((element, top) => {
    if (top !== undefined) element.scrollTop = top
    return Math.round(element.scrollTop)
  }, top)
}

test('two people meet: one posts, the other likes, follows and reports', async ({ app, friend }) => {
  test.slow()
  await app.open()
  await app.selectTab('Feed')
  await expect(app.visiblePage.getByRole('article').first()).toBeVisible()
  const { id, author, idea } = await app.seedPost()
  await app.reload()
  const own = await findInFeed(app, id)
  await expect(own).toContainText('Public soon')
  // The mark goes by itself, when the app next asks after it.
  await expect(own).not.toContainText('Public soon', { timeout: 45_000 })

  await friend.open()
  await friend.selectTab('Feed')
  const post = await findInFeed(friend, id)
  await expect(post).not.toContainText('Public soon')
  await post.getByRole('button', { name: idea, exact: true }).first().dblclick()
  const like = post.getByRole('button', { name: 'Like' })
  await expect(like).toHaveText('1')
  await post.getByRole('button', { name: `Follow: ${author}` }).tap()

  // The post's own page knows of both.
  await post.getByRole('button', { name: idea, exact: true }).first().tap()
  await expect(friend.visiblePage.getByTestId('photoDetailedScreen')).toBeVisible()
  await expect(friend.visiblePage.getByRole('button', { name: 'Like' })).toHaveText('1')
  await expect(friend.row(`Following: ${author}`)).toBeVisible()

  await app.selectTab('Workshop')
  await app.selectTab('Feed')
  const news = app.visiblePage.getByTestId('mediafeedNotificationCenterIcon')
  await expect(news).toHaveText('2')
  await expect(own.getByRole('button', { name: 'Like' })).toHaveText('1')
  await news.tap()
  await expect(app.heading('Today')).toBeVisible()
  await expect(app.visiblePage.getByText('liked your photo')).toBeVisible()
  await expect(app.visiblePage.getByText('started following you')).toBeVisible()
  await app.pressBack()
  await expect(news).toHaveAccessibleName("What's new")

  await friend.visiblePage.getByTestId('photoScreenContextMenuButton').tap()
  await friend.page.getByTestId('photoScreenReportButton').tap()
  await friend.page.getByTestId('reportReasonCell').first().tap()
  await expect(friend.page.getByText('Thank you for letting us know!')).toBeVisible()
  await expect(friend.page.getByText('Whoever runs this server can read your report')).toBeVisible()
  await friend.page.getByRole('dialog').getByRole('button', { name: 'Close' }).tap()
  await expect(friend.heading('Feed')).toBeVisible()
  await expect(post).toHaveCount(0)
  await friend.reload()
  await expect(friend.visiblePage.getByRole('article').first()).toBeVisible()
  await expect(post).toHaveCount(0)
  await expect(own).toBeVisible()
})

test('whoever notices a face in their photo takes it back before others see it', async ({ app, page }) => {
  await app.open()
  const { id } = await app.seedPost()
  await page.route('**/graphql', async (route) => {
    if (!route.request().postData()?.includes('GetPublicUserCraft')) return route.fallback()
    const answer = await (await route.fetch()).text()
    await route.fulfill({ json: JSON.parse(answer.replace('"APPROVED"', '"PENDING"')) as unknown })
  })
  await app.openPage('/photoDetailedScreen', { id }, 'network')
  await expect(app.visiblePage).toContainText('Soon everyone here can see it. A face in it? Delete it now.')
  await app.visiblePage.getByRole('button', { name: 'Delete it now.' }).tap()
  await page.getByRole('button', { name: 'Delete photo' }).tap()
  await expect(app.heading('Feed')).toBeVisible()
  expect((await app.request(GetPublicUserCraft, { craft_id: id, ...look })).user_craft).toBeNull()
})

test('what was deleted or blocked meanwhile is gone for the other one too', async ({ app, friend }) => {
  test.slow()
  await app.open()
  const first = await app.seedPost()
  const second = await app.seedPost()
  await friend.open()
  const isApproved = async () => {
    const { user_craft: post } = await friend.request(GetPublicUserCraft, { craft_id: second.id, ...look })
    return post?.review_status
  }
  await expect.poll(isApproved).toBe('APPROVED')
  await friend.selectTab('Feed')
  await expect(friend.visiblePage.getByRole('article').first()).toBeVisible()

  const deleted = await findInFeed(friend, second.id)
  await app.request(DeleteUserCraft, { craft_id: second.id })
  await deleted.getByRole('button', { name: 'Like' }).tap()
  await expect(friend.page.getByText('This photo is no longer here')).toBeVisible()
  await expect(deleted).toHaveCount(0)

  const { get_or_create_user: answer } = await friend.request(GetOrCreateUserProfile, look)
  const blocked = await findInFeed(friend, first.id)
  await app.request(BlockUser, { user_id: answer!.user.id! })
  await blocked.getByTestId('mediafeed_photo_author_text').tap()
  await expect(friend.heading('Deleted account')).toBeVisible()
  await friend.pressBack()
  await expect(friend.heading('Feed')).toBeVisible()
  await expect(postOf(friend, first.author)).toHaveCount(0)
})

test('a like that the server refuses is taken back', async ({ app, page }) => {
  await app.open()
  await app.selectTab('Feed')
  const post = app.visiblePage.getByRole('article').first()
  const like = post.getByRole('button', { name: 'Like' })
  const count = await like.innerText()
  let refuse = () => {}
  const refused = new Promise<void>((resolve) => (refuse = resolve))
  await page.route('**/graphql', async (route) => {
    if (!route.request().postData()?.includes('ToggleCraftLike')) return route.fallback()
    await refused
    return route.abort()
  })
  await like.tap()
  await expect(like).toHaveAttribute('aria-pressed', 'true')
  refuse()
  await expect(page.getByText('Something went wrong. Try again')).toBeVisible()
  await expect(like).toHaveAttribute('aria-pressed', 'false')
  await expect(like).toHaveText(count)
})

test('what is taken back on the same user’s other phone is taken back here with the next look', async ({
  app,
}) => {
  await app.open()
  await app.selectTab('Feed')
  // Newer ones are of other roads, which count their likes.
  const known = app.visiblePage.locator('[data-key]').filter({ hasNotText: '@builder' })
  const row = await scrollTo(app.visiblePage, known.first())
  const post = row.getByRole('article')
  const like = post.getByRole('button', { name: 'Like' })
  const count = await like.innerText()
  const follow = post.getByTestId('mediafeed_photo_follow_button')
  await like.tap()
  await follow.tap()
  await expect(follow).toHaveAccessibleName(/^Following/)
  const id = await row.getAttribute('data-key')
  const question = { craft_id: id!, ...look }
  const ask = async () => (await app.request(GetPublicUserCraft, question)).user_craft!
  await expect
    .poll(async () => [(await ask()).is_liked, (await ask()).author!.is_following])
    .toEqual([true, true])

  await app.request(ToggleCraftLike, { craft_id: id! })
  await app.hideAndShow()
  await expect(like).toHaveAttribute('aria-pressed', 'false')
  await expect(like).toHaveText(count)

  await app.request(ToggleFollowUser, { userId: (await ask()).author!.id! })
  await post.locator('button[aria-label]:has(img)').tap()
  await expect(app.visiblePage.getByTestId('photoDetailedScreen')).toBeVisible()
  await app.pressBack()
  await expect(follow).toHaveAccessibleName(/^Follow:/)
})

test('a phone hears of a follower and of a like once, whether the app is seen or lies in the background', async ({
  app,
  friend,
  page,
}) => {
  // The browser's push service.
  const pushed: string[] = []
  const service = createServer((request, response) => {
    pushed.push(request.url!)
    response.writeHead(201).end()
  })
  await new Promise<void>((resolve) => service.listen(0, '127.0.0.1', resolve))
  const { port } = service.address() as AddressInfo
  const keys = {
    p256dh: createECDH('prime256v1').generateKeys('base64url'),
    auth: randomBytes(16).toString('base64url'),
  }
  await page.context().grantPermissions(['notifications'])
  await page.addInitScript(
    (subscription) => {
      PushManager.prototype.subscribe = async () =>
        ({ toJSON: () => subscription }) as unknown as PushSubscription
    },
    { endpoint: `http://127.0.0.1:${port}/phone`, keys },
  )
  const isTold = page.waitForResponse((answer) =>
    Boolean(answer.request().postData()?.includes('UpdateRegistrationToken')),
  )
  await app.open()
  // Only an installed app has a push service.
  await page.evaluate(() => navigator.serviceWorker.ready)
  const told = (await isTold).request().postData()!
  if (!told.includes('endpoint')) await app.reload()
  const { id: craft_id } = await app.seedPost()
  const { get_or_create_user: me } = await app.request(GetOrCreateUserProfile, look)
  await friend.open()
  await app.selectTab('Feed')
  const news = app.visiblePage.getByTestId('mediafeedNotificationCenterIcon')
  await friend.request(ToggleFollowUser, { userId: me!.user.id! })
  await expect(news).toHaveText('1')
  expect(pushed).toEqual([])

  // Nobody else can like it before its review.
  await expect
    .poll(async () => (await friend.request(GetPublicUserCraft, { ...look, craft_id })).user_craft)
    .toBeTruthy()
  await app.hideAndShow(async () => {
    await page.waitForTimeout(500)
    await friend.request(ToggleCraftLike, { craft_id })
    await expect.poll(() => pushed).toEqual(['/phone'])
  })
  await expect(news).toHaveText('2')
  service.close()
})

test('what lies behind each tab stays where it was left, and begins at its top', async ({ app, page }) => {
  await page.setViewportSize({ width: 390, height: 420 })
  const scrolled = (top?: number) => scroll(app, top)
  const walk = async (one: string, other: string, top: number) => {
    await app.visiblePage.getByTestId(one).waitFor()
    // The page comes in, and its lists too.
    await expect.poll(() => scrolled(top + 80)).toBe(top + 80)
    await app.visiblePage.getByTestId(other).tap()
    await expect.poll(() => scrolled()).toBe(top)
    await expect.poll(() => scrolled(top + 30)).toBe(top + 30)
    await app.visiblePage.getByTestId(one).tap()
    await expect.poll(() => scrolled()).toBe(top + 80)
    await app.visiblePage.getByTestId(other).tap()
    await expect.poll(() => scrolled()).toBe(top + 30)
  }
  const user = { userId: '200582', username: 'umzug.uwe' }
  await app.openPage('/followingScreen', { ...user, kind: 'followers' }, 'network')
  await walk('followingScreenFollowersTab', 'followingScreenFollowingsTab', 0)
})

test('photos on a profile stay where they were after a look at little or nothing', async ({ app, page }) => {
  await page.setViewportSize({ width: 390, height: 420 })
  await app.open()
  for (let count = 0; count < 10; count++) await app.seedPost()
  await app.selectTab('Profile')
  await expect(app.visiblePage.getByTestId('userProfilePhotoCell')).toHaveCount(10)
  const scrolled = (top?: number) => scroll(app, top)
  const depth = await scrolled(10_000)
  for (const other of ['Ideas', 'Puzzles', 'Ideas']) {
    await app.visiblePage.getByTestId(`userProfileSwitcher${other}Key`).tap()
    await expect.poll(() => scrolled()).toBeLessThan(depth)
    await app.visiblePage.getByTestId('userProfileSwitcherPhotosKey').tap()
    await expect.poll(() => scrolled()).toBe(depth)
  }
})

test('who is blocked on their profile is gone for good', async ({ app, page }) => {
  await app.open()
  await app.selectTab('Feed')
  const name = app.visiblePage.getByTestId('mediafeed_photo_author_text').first()
  const author = (await name.innerText()).slice(1)
  await name.tap()
  await app.visiblePage.getByTestId('publicUserProfileContextMenu').tap()
  await page.getByRole('button', { name: `Block @${author}` }).tap()
  await expect(page.getByText(`@${author} was blocked`)).toBeVisible()
  const thanks = page.getByRole('dialog', { name: 'Report' })
  await thanks.getByTestId('stavlinBottomMenuCloseButton').tap()
  await expect(app.heading('Feed')).toBeVisible()
  await expect(postOf(app, author)).toHaveCount(0)
  await app.reload()
  await expect(app.visiblePage.getByRole('article').first()).toBeVisible()
  await expect(postOf(app, author)).toHaveCount(0)
  await app.openPage('/userProfileScreen', { source: 'photo', username: author })
  await expect(app.heading(`@${author} was blocked`)).toBeVisible()
})

test('a photo that was reported stays gone without a network', async ({ app, page }) => {
  const van = '/ideas/8ef02155-bbe7-5d76-850e-ff3222958372'
  await app.open(van)
  await app.visiblePage.getByRole('button', { name: '@mira.builds' }).tap()
  await app.visiblePage.getByTestId('photoScreenContextMenuButton').tap()
  await page.getByTestId('photoScreenReportButton').tap()
  await page.getByTestId('reportReasonCell').first().tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).tap()
  await expect(app.heading('Feed')).toBeVisible()

  await page.evaluate(() => navigator.serviceWorker.ready)
  await page.context().setOffline(true)
  await app.open(van)
  await expect(app.visiblePage.getByRole('button', { name: '@emre_builds' })).toBeVisible()
  await expect(app.visiblePage.getByRole('button', { name: '@mira.builds' })).toHaveCount(0)
})

test('two fingers lift a photo out of the feed to look closer, and it glides back', async ({ app, page }) => {
  await app.open()
  await app.selectTab('Feed')
  const { id } = await app.seedPost()
  await app.reload()
  await expect(app.visiblePage.getByRole('article').first()).toBeVisible()
  const photo = (await findInFeed(app, id)).locator('button[aria-label]:has(img)')
  await photo.scrollIntoViewIfNeeded()
  const place = (await photo.boundingBox())!
  const x = place.x + place.width / 2
  const y = place.y + place.height / 2
  const browser = await page.context().newCDPSession(page)
  const pinch = (type: 'touchStart' | 'touchMove', apart: number) =>
    browser.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: [
        { x: x - apart, y, id: 0 },
        { x: x + apart, y, id: 1 },
      ],
    })
  await pinch('touchStart', 30)
  for (const apart of [35, 45, 60]) await pinch('touchMove', apart)
  const widthNow = async () => (await photo.boundingBox())!.width
  await expect.poll(widthNow).toBeGreaterThan(place.width * 1.5)
  // Whatever becomes of the picture under the fingers.
  await photo.locator('img').evaluate((picture) => picture.replaceWith(picture.cloneNode()))
  await browser.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  await expect.poll(() => photo.boundingBox()).toEqual(place)
  await expect(app.heading('Feed')).toBeVisible()
})

test('news are up to date each time they are seen, also those that a notification has opened', async ({
  app,
  friend,
  page,
}) => {
  await app.open()
  const { get_or_create_user: me } = await app.request(GetOrCreateUserProfile, look)
  const follow = () => friend.request(ToggleFollowUser, { userId: me!.user.id! })
  await friend.open()
  const follower = app.visiblePage.getByText('started following you')
  const nothing = app.visiblePage.getByText('Nothing here yet')

  await app.selectTab('Workshop')
  await app.tapNotification('stavlin://likes')
  await expect(nothing).toBeVisible()
  await app.selectTab('Workshop')
  await follow()
  await app.selectTab('Feed')
  await expect(follower).toBeVisible()

  await follower.tap()
  await expect(page.getByTestId('notificationCenterScreen')).toBeHidden()
  await follow()
  await app.pressBack()
  await expect(nothing).toBeVisible()

  await app.hideAndShow(async () => void (await follow()))
  await expect(follower).toBeVisible()
})

test('a small phone shows the own place on the leaderboard, and stays where it is scrolled', async ({
  app,
  page,
}) => {
  await page.setViewportSize({ width: 360, height: 640 })
  await app.open()
  await app.seedPocket('01')
  await app.openPage('/leaderboard', {}, 'profile')
  const bottom = async () => {
    const { y, height } = (await app.visiblePage.locator('[data-me]').first().boundingBox())!
    return Math.floor(y + height)
  }
  const { y: tabs } = (await app.tabBar.boundingBox())!
  await expect.poll(bottom).toBeLessThanOrEqual(tabs)
  await scroll(app, 0)
  await app.selectTab('Ideas')
  await app.selectTab('Profile')
  await page.waitForTimeout(500)
  expect(await scroll(app)).toBe(0)
})
