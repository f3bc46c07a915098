import { GetMediaFeed, GetPublicUserCraft } from '../src/features/community/post/operations.generated'
import { ToggleCraftLike, ToggleFollowUser } from '../src/features/community/operations.generated'
import { App, expect } from './app'
import { screens } from './screens'

const imageOptions = { width: 327, recreateAvatar: false }

screens('posts', async ({ app, page, takeScreenshot, translate }) => {
  await app.open()
  const [post] = await fetchFeed(app)
  await app.openPage('/photoDetailedScreen', { id: post!.id }, 'network')
  await app.visiblePage.getByTestId('followingUserCellUsername').waitFor()
  await takeScreenshot('community/post')
  await page.getByTestId('photoScreenContextMenuButton').tap()
  await takeScreenshot('community/post-menu')
  await page.getByTestId('photoScreenReportButton').tap()
  await page.getByTestId('reportReasonCell').first().waitFor()
  await takeScreenshot('community/report')
  await page.getByTestId('reportReasonCell').last().tap()
  await page.getByTestId('reportReasonCell').first().waitFor({ state: 'detached' })
  await takeScreenshot('community/report-thanks')

  await app.openPage('/photoDetailedScreen', { id: post!.id }, 'network')
  await app.visiblePage.getByTestId('photoScreenBackButton').waitFor()
  await takeScreenshot('community/post-gone')
  await app.openPage(
    '/photoFullScreen',
    { postId: post!.id, imageUrl: post!.media.main_image!.url!, name: '' },
    'network',
  )
  await takeScreenshot('community/photo')

  const { id } = await app.seedPost()
  await app.openPage('/photoDetailedScreen', { id }, 'network')
  await app.visiblePage.getByTestId('followingUserCellUsername').waitFor()
  await takeScreenshot('community/post-review')
  await app.visiblePage.getByRole('button', { name: translate('Share') }).tap()
  await page.waitForTimeout(1000)
  await takeScreenshot('community/post-share')

  await app.mockOperation('GetPublicUserCraft', async (route) => {
    const body = (await (await route.fetch()).text()).replace(/"PENDING"|"APPROVED"/, '"BLOCKED"')
    await route.fulfill({ json: JSON.parse(body) as unknown })
  })
  await app.openPage('/photoDetailedScreen', { id }, 'network')
  await app.visiblePage.getByTestId('followingUserCellUsername').waitFor()
  await takeScreenshot('community/post-removed')
})

screens('feed and people', async ({ app, page, takeScreenshot }) => {
  await app.open()
  await app.tabBar.getByTestId('mediaTab').tap()
  await app.visiblePage.getByTestId('mediafeed_photo_author_text').first().waitFor()
  await takeScreenshot('community/feed')
  await page.getByTestId('mediafeedContextMenuButton').first().tap()
  await takeScreenshot('community/feed-menu')
  await app.openPage('/leaderboard', {}, 'profile')
  await page.waitForTimeout(2000)
  await takeScreenshot('community/leaderboard')
  await app.openPage(
    '/followingScreen',
    { userId: '200101', username: 'mira.builds', kind: 'followers' },
    'network',
  )
  await page.getByTestId('followingUserCellUsername').first().waitFor()
  await takeScreenshot('community/followers')
  await app.openPage('/likeScreen', {}, 'network')
  await takeScreenshot('community/news-empty')

  const ownPost = await app.seedPost()
  await likeAndFollow(app, ownPost.id)
  await app.reload()
  await takeScreenshot('community/news')
})

screens('leaderboard', async ({ app, page, takeScreenshot }) => {
  await app.open()
  const open = async () => {
    await app.reload()
    await app.openPage('/leaderboard', {}, 'profile')
    await page.waitForTimeout(2500)
  }
  await open()
  await takeScreenshot('community/leaderboard-without-place')
  await app.seedPocket('01')
  await open()
  await takeScreenshot('community/leaderboard-place')
  await app.seedPockets('demo', '02', '03', '04', 'demo', '02', '03', '04')
  await open()
  await takeScreenshot('community/leaderboard-first')
})

/** Lets another user like the post `craft_id` and follow its author. */
async function likeAndFollow(app: App, craft_id: string): Promise<void> {
  const context = await app.page.context().browser()!.newContext()
  const friend = new App(await context.newPage())
  await friend.open()
  const variables = { ...imageOptions, craft_id }
  // Waits until the photo has been reviewed. Other users can't like it earlier.
  await expect.poll(async () => (await friend.request(GetPublicUserCraft, variables)).user_craft).toBeTruthy()
  const { user_craft: post } = await friend.request(GetPublicUserCraft, variables)
  await friend.request(ToggleCraftLike, { craft_id })
  await friend.request(ToggleFollowUser, { userId: post!.author!.id! })
  await context.close()
}

async function fetchFeed(app: App) {
  const variables = { ...imageOptions, limit: 15, config_name: 'pom_mediafeed_ordered' }
  const { media_feed: feed } = await app.request(GetMediaFeed, variables)
  return feed!.edges.flatMap((post) => post ?? [])
}
