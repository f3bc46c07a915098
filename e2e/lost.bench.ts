import type { Page, Route } from '@playwright/test'
import type { Tab } from '../src/core/navigation/navigator'
import type { PageArguments, PageName } from '../src/core/navigation/route'
import { GetOrCreateUserProfile } from '../src/core/session/operations.generated'
import { ToggleFollowUser } from '../src/features/community/operations.generated'
import { UpdatePoMUserSetCount } from '../src/features/ideas/idea-page/operations.generated'
import { GetPuzzlesFeed } from '../src/features/puzzles/operations.generated'
import { type App, expect, test, tipKeys } from './app'

// These tests open pages while requests get lost. After a few seconds, each page must show the same text as
// when no request is lost.

test.use({ serviceWorkers: 'block', contextOptions: { reducedMotion: 'reduce' } })

/** How often each request is lost, and how many milliseconds the page has to recover. */
const lossTrials = [
  [1, 5_000],
  [2, 15_000],
] as const
const width = 327
const toasty = 'fb682e79-4f54-5eb6-9393-20a3a760995f'

type Visit = readonly [name: string, open: () => Promise<void>]

test.beforeEach(async ({ app }) => {
  test.setTimeout(900_000)
  await app.setStorageFlags(...tipKeys, 'didSolveFirstPuzzleKey')
  await app.open()
})

test('all tabs recover from lost requests', async ({ app, page }) => {
  await app.seedPocket('01')
  await app.seedPile('03')
  await app.seedPost()
  const tabs = ['Workshop', 'Ideas', 'Puzzles', 'Feed', 'Profile'] as const
  await expectRecovery(
    app,
    page,
    tabs.map((tab) => [
      tab,
      async () => {
        await app.reload()
        await app.selectTab(tab)
      },
    ]),
  )
})

test('the pages of ideas recover from lost requests', async ({ app, page }) => {
  await app.seedPile('03')
  await app.request(UpdatePoMUserSetCount, { set_num: 'T-340', set_count: 1 })
  await expectRecovery(app, page, [
    visit(app, '/ideaDetail', { id: toasty, source: 'deeplink' }, 'ideas'),
    visit(app, '/builder', { ideaId: toasty, source: 'idea', partsSource: 'single' }, 'ideas'),
    visit(app, '/ideas_crafts_screen', { ideaId: toasty }, 'ideas'),
    visit(app, '/ideasSearch', { setsOnly: true }),
  ])
})

test('the pages of people and posts recover from lost requests', async ({ app, page, friend }) => {
  const imageOptions = { width, recreateAvatar: false }
  const userOf = async (user: App) =>
    (await user.request(GetOrCreateUserProfile, imageOptions)).get_or_create_user!.user
  const { id: postId } = await app.seedPost()
  const me = await userOf(app)
  await friend.open()
  await friend.request(ToggleFollowUser, { userId: me.id! })
  const { id: friendId } = await userOf(friend)
  await expectRecovery(app, page, [
    visit(app, '/userProfileScreen', { source: 'photo', userId: friendId! }, 'network'),
    visit(app, '/followingScreen', { userId: me.id!, username: me.username!, kind: 'followers' }, 'profile'),
    visit(app, '/likeScreen', {}, 'network'),
    visit(app, '/leaderboard', {}, 'profile'),
    visit(app, '/accountScreenScreen', {}, 'profile'),
    // Comes last, so that the post has been reviewed by then.
    visit(app, '/photoDetailedScreen', { id: postId }, 'network'),
  ])
})

test('the pages of bricks and puzzles recover from lost requests', async ({ app, page }) => {
  const scanId = await app.seedPocket('01', { scan_number: 5 })
  await app.seedPile('03')
  const { rbr_stavlin_puzzles_feed: feed } = await app.request(GetPuzzlesFeed, {
    dataSource: 'CURRENT',
    width,
  })
  await expectRecovery(app, page, [
    visit(app, '/scansFeed', {}),
    visit(app, '/scan', { scanId }),
    visit(app, '/scan', {}),
    visit(app, '/scanEdit', { scanId }),
    visit(app, '/workshopParts', {}),
    visit(app, '/partScreen', { partNumber: '3001' }),
    visit(app, '/puzzleScreen', { id: feed!.puzzles![0]!.puzzle!.id! }, 'puzzles'),
  ])
})

function visit<Name extends PageName>(app: App, name: Name, args: PageArguments[Name], tab?: Tab): Visit {
  return [name, () => app.openPage(name, args, tab)]
}

async function expectRecovery(app: App, page: Page, visits: readonly Visit[]): Promise<void> {
  for (const [name, open] of visits) {
    await open()
    const expectedText = await readSettledText(app)
    for (const [lossCount, timeoutMs] of lossTrials)
      await test.step(`${name}, lost ${lossCount}×`, async () => {
        // Cached responses would hide the loss.
        await page.evaluate(async () => {
          for (const cache of await caches.keys()) await caches.delete(cache)
        })
        const requestCounts = new Map<string, number>()
        const loseRequest = (route: Route) => {
          const requestBody = route.request().postData() ?? ''
          const count = requestCounts.get(requestBody) ?? 0
          requestCounts.set(requestBody, count + 1)
          return count < lossCount && !isMutation(requestBody) ? route.abort() : route.fallback()
        }
        await page.route('**/graphql', loseRequest)
        await open()
        await expect
          .soft(async () => expect(await readText(app)).toBe(expectedText))
          .toPass({ timeout: timeoutMs, intervals: [200] })
        await page.unroute('**/graphql', loseRequest)
      })
  }
}

const isMutation = (requestBody: string) => /"query":"mutation (?!Get)/.test(requestBody)

async function readSettledText(app: App): Promise<string> {
  let text = ''
  await expect
    .poll(
      async () => {
        const previousText = text
        text = await readText(app)
        return text !== '' && text === previousText
      },
      { intervals: [1500] },
    )
    .toBe(true)
  return text
}

const readText = async (app: App) => (await app.visiblePage.innerText()).replace(/\s+/g, ' ').trim()
