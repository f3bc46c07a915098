import { createECDH, randomBytes } from 'node:crypto'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Locator } from '@playwright/test'
import { GetOrCreateUserProfile } from '../src/core/session/operations.generated'
import { BlockUser, ToggleCraftLike, ToggleFollowUser } from '../src/features/community/operations.generated'
import { GetPublicUserCraft } from '../src/features/community/post/operations.generated'
import { DeleteUserCraft } from '../src/features/photo/operations.generated'
import { type App, expect, test } from './app'

const imageOptions = { width: 327, recreateAvatar: false }

const postOf = (app: App, author: string) =>
  app.visiblePage.getByRole('article').filter({ hasText: `@${author}` })

/**
 * Scrolls to a post in the feed and returns it. Other tests add newer posts at the same time, which push it
 * down, and the list renders only posts near the screen.
 */
async function findInFeed({ visiblePage }: App, postId: string): Promise<Locator> {
  return scrollTo(visiblePage, visiblePage.locator(`[data-key="${postId}"]`))
}

async function scrollTo(shownPage: Locator, row: Locator): Promise<Locator> {
  while ((await row.count()) === 0) await shownPage.getByRole('article').last().scrollIntoViewIfNeeded()
  return row
}

/** Scrolls the page to `top`, if given, and returns its scroll position. */
function scrollTop({ visiblePage }: App, top?: number): Promise<number> {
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
  const ownPost = await findInFeed(app, id)
  await expect(ownPost).toContainText('Public soon')
  // The label disappears by itself, after the app has requested the review's result again.
  await expect(ownPost).not.toContainText('Public soon', { timeout: 45_000 })

  await friend.open()
  await friend.selectTab('Feed')
  const post = await findInFeed(friend, id)
  await expect(post).not.toContainText('Public soon')
  await post.getByRole('button', { name: idea, exact: true }).first().dblclick()
  const like = post.getByRole('button', { name: 'Like' })
  await expect(like).toHaveText('1')
  await post.getByRole('button', { name: `Follow: ${author}` }).tap()

  // The page of the post shows both the like and the follow.
  await post.getByRole('button', { name: idea, exact: true }).first().tap()
  await expect(friend.visiblePage.getByTestId('photoDetailedScreen')).toBeVisible()
  await expect(friend.visiblePage.getByRole('button', { name: 'Like' })).toHaveText('1')
  await expect(friend.button(`Following: ${author}`)).toBeVisible()

  await app.selectTab('Workshop')
  await app.selectTab('Feed')
  const newsButton = app.visiblePage.getByTestId('mediafeedNotificationCenterIcon')
  await expect(newsButton).toHaveText('2')
  await expect(ownPost.getByRole('button', { name: 'Like' })).toHaveText('1')
  await newsButton.tap()
  await expect(app.heading('Today')).toBeVisible()
  await expect(app.visiblePage.getByText('liked your photo')).toBeVisible()
  await expect(app.visiblePage.getByText('started following you')).toBeVisible()
  await app.pressBack()
  await expect(newsButton).toHaveAccessibleName("What's new")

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
  await expect(ownPost).toBeVisible()
})

test('a user who notices a face in their photo can delete it before others see it', async ({ app, page }) => {
  await app.open()
  const { id } = await app.seedPost()
  await app.mockOperation('GetPublicUserCraft', async (route) => {
    const body = await (await route.fetch()).text()
    await route.fulfill({ json: JSON.parse(body.replace('"APPROVED"', '"PENDING"')) as unknown })
  })
  await app.openPage('/photoDetailedScreen', { id }, 'network')
  await expect(app.visiblePage).toContainText('Soon everyone here can see it. A face in it? Delete it now.')
  await app.visiblePage.getByRole('button', { name: 'Delete it now.' }).tap()
  await page.getByRole('button', { name: 'Delete photo' }).tap()
  await expect(app.heading('Feed')).toBeVisible()
  expect((await app.request(GetPublicUserCraft, { craft_id: id, ...imageOptions })).user_craft).toBeNull()
})

test('photos disappear from the feed when they are deleted or their author blocks the user', async ({
  app,
  friend,
}) => {
  test.slow()
  await app.open()
  const first = await app.seedPost()
  const second = await app.seedPost()
  await friend.open()
  const fetchReviewStatus = async () => {
    const { user_craft: post } = await friend.request(GetPublicUserCraft, {
      craft_id: second.id,
      ...imageOptions,
    })
    return post?.review_status
  }
  await expect.poll(fetchReviewStatus).toBe('APPROVED')
  await friend.selectTab('Feed')
  await expect(friend.visiblePage.getByRole('article').first()).toBeVisible()

  const deleted = await findInFeed(friend, second.id)
  await app.request(DeleteUserCraft, { craft_id: second.id })
  await deleted.getByRole('button', { name: 'Like' }).tap()
  await expect(friend.page.getByText('This photo is no longer here')).toBeVisible()
  await expect(deleted).toHaveCount(0)

  const { get_or_create_user: profile } = await friend.request(GetOrCreateUserProfile, imageOptions)
  const blocked = await findInFeed(friend, first.id)
  await app.request(BlockUser, { user_id: profile!.user.id! })
  await blocked.getByTestId('mediafeed_photo_author_text').tap()
  await expect(friend.heading('Deleted account')).toBeVisible()
  await friend.pressBack()
  await expect(friend.heading('Feed')).toBeVisible()
  await expect(postOf(friend, first.author)).toHaveCount(0)
})

test('a like that fails to reach the server is reverted', async ({ app, page }) => {
  await app.open()
  await app.selectTab('Feed')
  const post = app.visiblePage.getByRole('article').first()
  const like = post.getByRole('button', { name: 'Like' })
  const count = await like.innerText()
  let loseRequest = () => {}
  const isLost = new Promise<void>((resolve) => (loseRequest = resolve))
  await app.mockOperation('ToggleCraftLike', async (route) => {
    await isLost
    return route.abort()
  })
  await like.tap()
  await expect(like).toHaveAttribute('aria-pressed', 'true')
  loseRequest()
  await expect(page.getByText('Something went wrong. Try again')).toBeVisible()
  await expect(like).toHaveAttribute('aria-pressed', 'false')
  await expect(like).toHaveText(count)
})

test('a like or follow that was undone on the user’s other phone is undone here when they look again', async ({
  app,
}) => {
  await app.open()
  await app.selectTab('Feed')
  // Skips posts by `@builder…`, because the tests that have created them also count their likes.
  const samplePosts = app.visiblePage.locator('[data-key]').filter({ hasNotText: '@builder' })
  const row = await scrollTo(app.visiblePage, samplePosts.first())
  const post = row.getByRole('article')
  const like = post.getByRole('button', { name: 'Like' })
  const count = await like.innerText()
  const follow = post.getByTestId('mediafeed_photo_follow_button')
  await like.tap()
  await follow.tap()
  await expect(follow).toHaveAccessibleName(/^Following/)
  const id = await row.getAttribute('data-key')
  const variables = { craft_id: id!, ...imageOptions }
  const fetchPost = async () => (await app.request(GetPublicUserCraft, variables)).user_craft!
  await expect
    .poll(async () => [(await fetchPost()).is_liked, (await fetchPost()).author!.is_following])
    .toEqual([true, true])

  await app.request(ToggleCraftLike, { craft_id: id! })
  await app.hideAndShow()
  await expect(like).toHaveAttribute('aria-pressed', 'false')
  await expect(like).toHaveText(count)

  await app.request(ToggleFollowUser, { userId: (await fetchPost()).author!.id! })
  await post.locator('button[aria-label]:has(img)').tap()
  await expect(app.visiblePage.getByTestId('photoDetailedScreen')).toBeVisible()
  await app.pressBack()
  await expect(follow).toHaveAccessibleName(/^Follow:/)
})

test('a phone gets push messages about a follower and a like, whether the app is visible or in the background', async ({
  app,
  friend,
  page,
}) => {
  // A local server replaces the browser's push service and records the requests.
  const pushed: string[] = []
  const pushService = createServer((request, response) => {
    pushed.push(request.url!)
    response.writeHead(201).end()
  })
  await new Promise<void>((resolve) => pushService.listen(0, '127.0.0.1', resolve))
  const { port } = pushService.address() as AddressInfo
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
  const registrationResponse = page.waitForResponse((response) =>
    Boolean(response.request().postData()?.includes('UpdateRegistrationToken')),
  )
  await app.open()
  // If the app registers the phone before its service worker is active, the registration lacks the push
  // endpoint. A reload then registers the phone again.
  await page.evaluate(() => navigator.serviceWorker.ready)
  const registrationBody = (await registrationResponse).request().postData()!
  if (!registrationBody.includes('endpoint')) await app.reload()
  const { id: craft_id } = await app.seedPost()
  const { get_or_create_user: me } = await app.request(GetOrCreateUserProfile, imageOptions)
  await friend.open()
  await app.selectTab('Feed')
  const newsButton = app.visiblePage.getByTestId('mediafeedNotificationCenterIcon')
  await friend.request(ToggleFollowUser, { userId: me!.user.id! })
  await expect(newsButton).toHaveText('1')
  // The push service delivers the message, too, in case the app's connection is dead.
  await expect.poll(() => pushed).toEqual(['/phone'])

  // Waits until the photo has been reviewed. Other users can't like it earlier.
  await expect
    .poll(async () => (await friend.request(GetPublicUserCraft, { ...imageOptions, craft_id })).user_craft)
    .toBeTruthy()
  await app.hideAndShow(async () => {
    await page.waitForTimeout(500)
    await friend.request(ToggleCraftLike, { craft_id })
    await expect.poll(() => pushed).toEqual(['/phone', '/phone'])
  })
  await expect(newsButton).toHaveText('2')
  pushService.close()
})

test('each tab of a page starts at the top and keeps its own scroll position', async ({ app, page }) => {
  await page.setViewportSize({ width: 390, height: 420 })
  const user = { userId: '200582', username: 'umzug.uwe' }
  await app.openPage('/followingScreen', { ...user, kind: 'followers' }, 'network')
  const followersTab = app.visiblePage.getByTestId('followingScreenFollowersTab')
  const followingsTab = app.visiblePage.getByTestId('followingScreenFollowingsTab')
  await followersTab.waitFor()
  // Retried, because the page is still sliding in and its lists are loading.
  await expect.poll(() => scrollTop(app, 80)).toBe(80)
  await followingsTab.tap()
  await expect.poll(() => scrollTop(app)).toBe(0)
  await expect.poll(() => scrollTop(app, 30)).toBe(30)
  await followersTab.tap()
  await expect.poll(() => scrollTop(app)).toBe(80)
  await followingsTab.tap()
  await expect.poll(() => scrollTop(app)).toBe(30)
})

test('photos on a profile keep their scroll position after a look at a tab with little or nothing in it', async ({
  app,
  page,
}) => {
  await page.setViewportSize({ width: 390, height: 420 })
  await app.open()
  for (let count = 0; count < 10; count++) await app.seedPost()
  await app.selectTab('Profile')
  await expect(app.visiblePage.getByTestId('userProfilePhotoCell')).toHaveCount(10)
  const bottom = await scrollTop(app, 10_000)
  for (const otherTab of ['Ideas', 'Puzzles', 'Ideas']) {
    await app.visiblePage.getByTestId(`userProfileSwitcher${otherTab}Key`).tap()
    await expect.poll(() => scrollTop(app)).toBeLessThan(bottom)
    await app.visiblePage.getByTestId('userProfileSwitcherPhotosKey').tap()
    await expect.poll(() => scrollTop(app)).toBe(bottom)
  }
})

test('a user who was blocked on their profile is gone for good', async ({ app, page }) => {
  await app.open()
  await app.selectTab('Feed')
  const authorButton = app.visiblePage.getByTestId('mediafeed_photo_author_text').first()
  const author = (await authorButton.innerText()).slice(1)
  await authorButton.tap()
  await app.visiblePage.getByTestId('publicUserProfileContextMenu').tap()
  await page.getByRole('button', { name: `Block @${author}` }).tap()
  await expect(page.getByText(`@${author} was blocked`)).toBeVisible()
  const reportSheet = page.getByRole('dialog', { name: 'Report' })
  await reportSheet.getByTestId('stavlinBottomMenuCloseButton').tap()
  await expect(app.heading('Feed')).toBeVisible()
  await expect(postOf(app, author)).toHaveCount(0)
  await app.reload()
  await expect(app.visiblePage.getByRole('article').first()).toBeVisible()
  await expect(postOf(app, author)).toHaveCount(0)
  await app.openPage('/userProfileScreen', { source: 'photo', username: author })
  await expect(app.heading(`@${author} was blocked`)).toBeVisible()
})

test('a photo that the user has reported stays hidden offline', async ({ app, page }) => {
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

test('two fingers enlarge a photo in the feed, and it glides back when they let go', async ({
  app,
  page,
}) => {
  await app.open()
  await app.selectTab('Feed')
  const { id } = await app.seedPost()
  await app.reload()
  await expect(app.visiblePage.getByRole('article').first()).toBeVisible()
  const photo = (await findInFeed(app, id)).locator('button[aria-label]:has(img)')
  await photo.scrollIntoViewIfNeeded()
  const originalBox = (await photo.boundingBox())!
  const x = originalBox.x + originalBox.width / 2
  const y = originalBox.y + originalBox.height / 2
  const devTools = await page.context().newCDPSession(page)
  const pinch = (type: 'touchStart' | 'touchMove', offsetPx: number) =>
    devTools.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: [
        { x: x - offsetPx, y, id: 0 },
        { x: x + offsetPx, y, id: 1 },
      ],
    })
  await pinch('touchStart', 30)
  for (const offsetPx of [35, 45, 60]) await pinch('touchMove', offsetPx)
  const measureWidth = async () => (await photo.boundingBox())!.width
  await expect.poll(measureWidth).toBeGreaterThan(originalBox.width * 1.5)
  // The gesture must go on even if the picture element is replaced during it.
  await photo.locator('img').evaluate((picture) => picture.replaceWith(picture.cloneNode()))
  await devTools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  await expect.poll(() => photo.boundingBox()).toEqual(originalBox)
  await expect(app.heading('Feed')).toBeVisible()
})

test('the news are up to date each time they are shown, even if a notification has opened them', async ({
  app,
  friend,
  page,
}) => {
  await app.open()
  const { get_or_create_user: me } = await app.request(GetOrCreateUserProfile, imageOptions)
  const toggleFollow = () => friend.request(ToggleFollowUser, { userId: me!.user.id! })
  await friend.open()
  const followerEntry = app.visiblePage.getByText('started following you')
  const emptyMessage = app.visiblePage.getByText('Nothing here yet')

  await app.selectTab('Workshop')
  await app.tapNotification('stavlin://likes')
  await expect(emptyMessage).toBeVisible()
  await app.selectTab('Workshop')
  await toggleFollow()
  await app.selectTab('Feed')
  await expect(followerEntry).toBeVisible()

  await followerEntry.tap()
  await expect(page.getByTestId('notificationCenterScreen')).toBeHidden()
  await toggleFollow()
  await app.pressBack()
  await expect(emptyMessage).toBeVisible()

  await app.hideAndShow(async () => void (await toggleFollow()))
  await expect(followerEntry).toBeVisible()
})

test('a small phone shows the user’s own place on the leaderboard, and keeps its scroll position', async ({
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
  const { y: tabBarTop } = (await app.tabBar.boundingBox())!
  await expect.poll(bottom).toBeLessThanOrEqual(tabBarTop)
  await scrollTop(app, 0)
  await app.selectTab('Ideas')
  await app.selectTab('Profile')
  await page.waitForTimeout(500)
  expect(await scrollTop(app)).toBe(0)
})

test('with a font twice as large, no text on the leaderboard overlaps another', async ({ app, page }) => {
  await page.setViewportSize({ width: 360, height: 640 })
  await app.mockOperation('GetLeaderBoard', async (route) => {
    const response = await (await route.fetch()).text()
    await route.fulfill({
      json: JSON.parse(response.replace(/"total_part_count":\d+/g, '"total_part_count":184963')),
    })
  })
  await app.openPage('/leaderboard', {}, 'profile')
  await page.evaluate(() => (document.documentElement.style.fontSize = '200%'))
  const row = app.visiblePage.getByRole('listitem').filter({ hasText: 'in total' }).first()
  const overlaps = () =>
    row.evaluate((element) => {
      const texts = [...element.querySelectorAll('span')].filter((span) => !span.childElementCount)
      const boxes = texts.map((span) => span.getBoundingClientRect())
      return boxes.flatMap((a, index) =>
        boxes
          .slice(index + 1)
          .filter((b) => a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom),
      ).length
    })
  await expect.poll(overlaps).toBe(0)
})
