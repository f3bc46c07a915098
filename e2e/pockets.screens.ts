import { GetCatalogTheme } from '../src/features/collection/operations.generated'
import { GetCatalogThemesFast } from '../src/features/ideas/search/operations.generated'
import { UpdatePoMUserSetCount } from '../src/features/ideas/idea-page/operations.generated'
import { DeclareScansExport } from '../src/features/pockets/operations.generated'
import { App } from './app'
import { mockParts } from './mock-parts'
import { devices, screens } from './screens'

const inTwoLanguages = [
  devices.phone,
  devices.german,
  devices.small,
  { ...devices.german, name: 'small-de', width: 360, height: 640 },
]

const pocketCounts = [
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
const leaderboard = {
  scan_leaderboard: {
    neighbors: [{ rank: 12, current_part_count: 74, total_part_count: 74, user: { is_current_user: true } }],
  },
}
const setNames = ['saturday-street', 'low-tide', 'night-shift']

screens(
  'three ways to build',
  async ({ app, page, takeScreenshot }) => {
    await app.open()
    const openWorkshopTab = async (index: number) => {
      await app.tabBar.getByRole('button').first().tap()
      await app.visiblePage.getByRole('tab').nth(index).tap()
      await page.waitForTimeout(600)
    }
    await openWorkshopTab(1)
    await takeScreenshot('workshop/sets-empty')
    await openWorkshopTab(2)
    await takeScreenshot('workshop/pockets-promo')
    await app.visiblePage.getByRole('button').last().tap()
    await takeScreenshot('pockets/intro')
    for (let step = 2; step <= 7; step++) {
      await app.visiblePage.getByRole('button').last().tap()
      await page.waitForTimeout(2500)
      if (step === 4) await takeScreenshot('pockets/intro-film')
    }
    await app.visiblePage.getByRole('button').first().tap()
    await takeScreenshot('workshop/pockets-empty')

    await mockParts(page, { quickPlayPartCount: 80 })
    await app.reload()
    await openWorkshopTab(0)
    await takeScreenshot('workshop/scan-alone')
    await mockParts(page, { quickPlayPartCount: 80, sets: setNames.slice(0, 1) })
    await app.reload()
    await openWorkshopTab(1)
    await takeScreenshot('workshop/sets-one')
    await mockParts(page, { pockets: pocketCounts.slice(0, 2) })
    await page.route('/graphql', (route) =>
      route.request().postDataJSON().operationName === 'GetLeaderBoard'
        ? route.fulfill({ json: { data: leaderboard } })
        : route.fallback(),
    )
    await app.reload()
    await openWorkshopTab(2)
    await takeScreenshot('workshop/pockets-and-rank')
    await mockParts(page, { quickPlayPartCount: 80, sets: setNames, pockets: pocketCounts })
    await app.reload()
    await openWorkshopTab(0)
    await takeScreenshot('workshop/scan-among-others')
    await openWorkshopTab(1)
    await takeScreenshot('workshop/sets')
    await openWorkshopTab(2)
    await takeScreenshot('workshop/pockets')
  },
  inTwoLanguages,
)

screens(
  'pockets',
  async ({ app, page, takeScreenshot }) => {
    await app.open()
    await app.openPage('/scansFeed', {})
    await takeScreenshot('pockets/none')
    await mockParts(page, { pockets: pocketCounts, transferredPocketCount: 3 })
    await app.openPage('/scansFeed', {})
    await takeScreenshot('pockets/list')
    await app.visiblePage.getByRole('button').nth(4).tap()
    await page.waitForTimeout(500)
    await app.visiblePage.getByTestId('pmScansFeedScan_1').tap()
    await app.visiblePage.getByTestId('pmScansFeedScan_2').tap()
    await takeScreenshot('pockets/picking')
    await app.visiblePage.getByRole('button').last().tap()
    await takeScreenshot('pockets/export')
    await page.keyboard.press('Escape')
    await app.visiblePage.getByRole('button').nth(-2).tap()
    await page.mouse.wheel(0, 2000)
    await takeScreenshot('pockets/being-transferred')
    await app.visiblePage.getByRole('button').last().tap()
    await takeScreenshot('pockets/transfer')
    await page.keyboard.press('Escape')
    await page.mouse.wheel(0, -2000)
    await app.visiblePage.getByRole('button').nth(3).tap()
    await page.waitForTimeout(800)
    await takeScreenshot('pockets/code-reader')
  },
  inTwoLanguages,
)

screens(
  'sets',
  async ({ app, takeScreenshot }) => {
    await app.open()
    await app.openPage('/collection_sets', {})
    await takeScreenshot('sets/none')
    const { themes } = await app.request(GetCatalogThemesFast, { width: 327 })
    const { id, name } = themes![0]!
    const theme = { themeName: name!, cursor: '', pageSize: 32, width: 300 }
    const { rbr_theme } = await app.request(GetCatalogTheme, theme)
    for (const set of rbr_theme!.sets!.edges!.slice(0, 5))
      await app.request(UpdatePoMUserSetCount, { set_num: set!.set_num!, set_count: 1 })
    await app.openPage('/collection_sets', {})
    await takeScreenshot('sets/own')
    await app.openPage('/collection_theme', { id, name: name! })
    await takeScreenshot('sets/theme')
    await app.openPage('collection_bricks', {})
    await takeScreenshot('sets/bricks')
  },
  inTwoLanguages,
)

screens(
  'pockets from another user',
  async ({ app, page, takeScreenshot }) => {
    const friend = new App(await (await page.context().browser()!.newContext()).newPage())
    const createOffer = async (user: App) => {
      await user.open()
      const scan_ids = [await user.seedPocket('01')]
      const { declare_scans_export: offer } = await user.request(DeclareScansExport, { scan_ids })
      return offer!.export_id!
    }
    const offers = {
      offered: await createOffer(friend),
      own: await createOffer(app),
      'taken-back': '00000000-0000-4000-8000-000000000000',
    }
    await app.reload()
    for (const [name, id] of Object.entries(offers)) {
      await app.tapNotification(`stavlin://export/${id}`)
      await page.getByRole('alertdialog').waitFor()
      await page.waitForTimeout(1000)
      await takeScreenshot(`pockets/import-${name}`)
      await page.keyboard.press('Escape')
      await page.getByRole('alertdialog').waitFor({ state: 'detached' })
    }
  },
  inTwoLanguages,
)
