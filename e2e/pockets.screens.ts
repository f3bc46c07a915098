import { GetCatalogTheme } from '../src/features/collection/operations.generated'
import { GetCatalogThemesFast } from '../src/features/ideas/search/operations.generated'
import { UpdatePoMUserSetCount } from '../src/features/ideas/idea-page/operations.generated'
import { DeclareScansExport } from '../src/features/pockets/operations.generated'
import { App } from './app'
import { pretendParts } from './made-up-parts'
import { looks, screens } from './screens'

const inTwoLanguages = [
  looks.phone,
  looks.german,
  looks.small,
  { ...looks.german, name: 'small-de', width: 360, height: 640 },
]

const shelf = [
  [37, 0],
  [37, 37],
  [34, 34],
  [42, 39],
  [36, 21],
  [38, 38],
  [80, 48],
  [40, 40],
  [36, 36],
] as const
const collectors = {
  scan_leaderboard: {
    neighbors: [{ rank: 12, current_part_count: 74, total_part_count: 74, user: { is_current_user: true } }],
  },
}
const sets = ['saturday-street', 'low-tide', 'night-shift']

screens(
  'three ways to build',
  async ({ app, page, show }) => {
    await app.open()
    const choose = async (index: number) => {
      await app.tabBar.getByRole('button').first().tap()
      await app.shownPage.getByRole('tab').nth(index).tap()
      await page.waitForTimeout(600)
    }
    await choose(1)
    await show('workshop/sets-empty')
    await choose(2)
    await show('workshop/pockets-promo')
    await app.shownPage.getByRole('button').last().tap()
    await show('pockets/intro')
    for (let step = 2; step <= 7; step++) {
      await app.shownPage.getByRole('button').last().tap()
      await page.waitForTimeout(2500)
      if (step === 4) await show('pockets/intro-film')
    }
    await app.shownPage.getByRole('button').first().tap()
    await show('workshop/pockets-empty')

    await pretendParts(page, { scan: 80 })
    await app.reload()
    await choose(0)
    await show('workshop/scan-alone')
    await pretendParts(page, { scan: 80, sets: sets.slice(0, 1) })
    await app.reload()
    await choose(1)
    await show('workshop/sets-one')
    await pretendParts(page, { pockets: shelf.slice(0, 2) })
    await page.route('/graphql', (route) =>
      route.request().postDataJSON().operationName === 'GetLeaderBoard'
        ? route.fulfill({ json: { data: collectors } })
        : route.fallback(),
    )
    await app.reload()
    await choose(2)
    await show('workshop/pockets-and-rank')
    await pretendParts(page, { scan: 80, sets, pockets: shelf })
    await app.reload()
    await choose(0)
    await show('workshop/scan-among-others')
    await choose(1)
    await show('workshop/sets')
    await choose(2)
    await show('workshop/pockets')
  },
  inTwoLanguages,
)

screens(
  'pockets',
  async ({ app, page, show }) => {
    await app.open()
    await app.openPage('/scansFeed', {})
    await show('pockets/none')
    await pretendParts(page, { pockets: shelf, transferred: 3 })
    await app.openPage('/scansFeed', {})
    await show('pockets/list')
    await app.shownPage.getByRole('button').nth(4).tap()
    await page.waitForTimeout(500)
    await app.shownPage.getByTestId('pmScansFeedScan_1').tap()
    await app.shownPage.getByTestId('pmScansFeedScan_2').tap()
    await show('pockets/picking')
    await app.shownPage.getByRole('button').last().tap()
    await show('pockets/export')
    await page.keyboard.press('Escape')
    await app.shownPage.getByRole('button').nth(-2).tap()
    await page.mouse.wheel(0, 2000)
    await show('pockets/being-transferred')
    await app.shownPage.getByRole('button').last().tap()
    await show('pockets/transfer')
    await page.keyboard.press('Escape')
    await page.mouse.wheel(0, -2000)
    await app.shownPage.getByRole('button').nth(3).tap()
    await page.waitForTimeout(800)
    await show('pockets/code-reader')
  },
  inTwoLanguages,
)

screens(
  'sets',
  async ({ app, show }) => {
    await app.open()
    await app.openPage('/collection_sets', {})
    await show('sets/none')
    const { themes } = await app.request(GetCatalogThemesFast, { width: 327 })
    const { id, name } = themes![0]!
    const theme = { themeName: name!, cursor: '', pageSize: 32, width: 300 }
    const { rbr_theme } = await app.request(GetCatalogTheme, theme)
    for (const set of rbr_theme!.sets!.edges!.slice(0, 5))
      await app.request(UpdatePoMUserSetCount, { set_num: set!.set_num!, set_count: 1 })
    await app.openPage('/collection_sets', {})
    await show('sets/own')
    await app.openPage('/collection_theme', { id, name: name! })
    await show('sets/theme')
    await app.openPage('collection_bricks', {})
    await show('sets/bricks')
  },
  inTwoLanguages,
)

screens(
  'pockets from somebody else',
  async ({ app, page, show }) => {
    const friend = new App(await (await page.context().browser()!.newContext()).newPage())
    const offerOf = async (somebody: App) => {
      await somebody.open()
      const scan_ids = [await somebody.havePocket('01')]
      const { declare_scans_export: offer } = await somebody.request(DeclareScansExport, { scan_ids })
      return offer!.export_id!
    }
    const offers = {
      offered: await offerOf(friend),
      own: await offerOf(app),
      'taken-back': '00000000-0000-4000-8000-000000000000',
    }
    await app.reload()
    for (const [name, id] of Object.entries(offers)) {
      await app.tapNotification(`stavlin://export/${id}`)
      await page.getByRole('alertdialog').waitFor()
      await page.waitForTimeout(1000)
      await show(`pockets/import-${name}`)
      await page.keyboard.press('Escape')
      await page.getByRole('alertdialog').waitFor({ state: 'detached' })
    }
  },
  inTwoLanguages,
)
