import type { Page, Route } from '@playwright/test'
import type { Tab } from '../src/core/navigation/navigator'
import type { PageArguments, PageName } from '../src/core/navigation/route'
import { GetOrCreateUserProfile } from '../src/core/session/operations.generated'
import { ToggleFollowUser } from '../src/features/community/operations.generated'
import { UpdatePoMUserSetCount } from '../src/features/ideas/idea-page/operations.generated'
import { GetPuzzlesFeed } from '../src/features/puzzles/operations.generated'
import { type App, expect, test } from './app'

// Whatever a page asks gets lost on the way. A few seconds later nothing may tell of it: the page says what it says on any
// other day.

test.use({ serviceWorkers: 'block', contextOptions: { reducedMotion: 'reduce' } })

/** How often each question gets lost, and how many milliseconds the page has to get over it. */
const trials = [
  [1, 5_000],
  [2, 15_000],
] as const
const width = 327
const toasty = 'fb682e79-4f54-5eb6-9393-20a3a760995f'
const hints = [
  'didShowPartRemoveTipKey',
  'didShowPartEditTipKey',
  'didShowGuessPartTipKey',
  'didShowPartLocatorTipKey',
  'didShowBulkEditTipKey',
  'didShowColorEditTipKey',
  'didSolveFirstPuzzleKey',
  'pomScanEditStepHintAutoShownKey',
  'pomScanEditClassificationStepHintAutoShownKey',
]

type Visit = readonly [name: string, open: () => Promise<void>]

test.beforeEach(async ({ app, page }) => {
  test.setTimeout(900_000)
  await page.addInitScript((keys) => keys.forEach((key) => localStorage.setItem(key, 'true')), hints)
  await app.open()
})

test('tabs', async ({ app, page }) => {
  await app.seedPocket('01')
  await app.seedPile('03')
  await app.seedPost()
  const tabs = ['Workshop', 'Ideas', 'Puzzles', 'Feed', 'Profile'] as const
  await loseAll(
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

test('ideas', async ({ app, page }) => {
  await app.seedPile('03')
  await app.request(UpdatePoMUserSetCount, { set_num: 'T-340', set_count: 1 })
  await loseAll(app, page, [
    visit(app, '/ideaDetail', { id: toasty, source: 'deeplink' }, 'ideas'),
    visit(app, '/builder', { ideaId: toasty, source: 'idea', partsSource: 'single' }, 'ideas'),
    visit(app, '/ideas_crafts_screen', { ideaId: toasty }, 'ideas'),
    visit(app, '/ideasSearch', { setsOnly: true }),
  ])
})

test('people', async ({ app, page, friend }) => {
  const look = { width, recreateAvatar: false }
  const userOf = async (of: App) => (await of.request(GetOrCreateUserProfile, look)).get_or_create_user!.user
  const { id: postId } = await app.seedPost()
  const me = await userOf(app)
  await friend.open()
  await friend.request(ToggleFollowUser, { userId: me.id! })
  const { id: other } = await userOf(friend)
  await loseAll(app, page, [
    visit(app, '/userProfileScreen', { source: 'photo', userId: other! }, 'network'),
    visit(app, '/followingScreen', { userId: me.id!, username: me.username!, kind: 'followers' }, 'profile'),
    visit(app, '/likeScreen', {}, 'network'),
    visit(app, '/leaderboard', {}, 'profile'),
    visit(app, '/accountScreenScreen', {}, 'profile'),
    // By now it has been reviewed.
    visit(app, '/photoDetailedScreen', { id: postId }, 'network'),
  ])
})

test('bricks', async ({ app, page }) => {
  const scanId = await app.seedPocket('01', { scan_number: 5 })
  await app.seedPile('03')
  const { rbr_stavlin_puzzles_feed: feed } = await app.request(GetPuzzlesFeed, {
    dataSource: 'CURRENT',
    width,
  })
  await loseAll(app, page, [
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

async function loseAll(app: App, page: Page, visits: readonly Visit[]): Promise<void> {
  for (const [name, open] of visits) {
    await open()
    const usual = await settled(app)
    for (const [times, patience] of trials)
      await test.step(`${name}, lost ${times}×`, async () => {
        // Kept answers would do for those that are lost.
        await page.evaluate(async () => {
          for (const cache of await caches.keys()) await caches.delete(cache)
        })
        const losses = new Map<string, number>()
        const lose = (route: Route) => {
          const question = route.request().postData() ?? ''
          const count = losses.get(question) ?? 0
          losses.set(question, count + 1)
          return count < times && !isChange(question) ? route.abort() : route.fallback()
        }
        await page.route('**/graphql', lose)
        await open()
        await expect
          .soft(async () => expect(await textOf(app)).toBe(usual))
          .toPass({ timeout: patience, intervals: [200] })
        await page.unroute('**/graphql', lose)
      })
  }
}

const isChange = (question: string) => /"query":"mutation (?!Get)/.test(question)

/** What the page says once nothing more comes. */
async function settled(app: App): Promise<string> {
  let last = ''
  await expect
    .poll(
      async () => {
        const before = last
        last = await textOf(app)
        return last !== '' && last === before
      },
      { intervals: [1500] },
    )
    .toBe(true)
  return last
}

const textOf = async (app: App) => (await app.visiblePage.innerText()).replace(/\s+/g, ' ').trim()
