import type { UserPartsDataQuery } from '../src/core/api/types.generated'
import type { App } from './app'
import { mockParts, samplePockets } from './mock-parts'
import { clearCachedResponses, devices, screens } from './screens'

type Scan = NonNullable<NonNullable<UserPartsDataQuery['user_parts_data']>['current_scan']>

const leaderboard = {
  scan_leaderboard: {
    neighbors: [{ rank: 12, current_part_count: 74, total_part_count: 74, user: { is_current_user: true } }],
  },
}
const setNames = ['saturday-street', 'low-tide', 'night-shift']

screens('workshop', async ({ app, page, takeScreenshot }) => {
  await app.open()
  await app.tabBar.getByRole('button').first().tap()
  await takeScreenshot('workshop/empty')
  await app.seedPile()
  await overrideScan(app, { scan_date: new Date(Date.now() - 2 * 86_400_000).toISOString() })
  await app.reload()
  await takeScreenshot('workshop/scan')
  await overrideScan(app, { is_demo: true })
  await app.reload()
  await takeScreenshot('workshop/demo')

  await app.mockOperation('UserPartsData', (route) => route.abort())
  await clearCachedResponses(page)
  await app.reload()
  await takeScreenshot('workshop/error')
  await app.mockOperation('UserPartsData', () => undefined)
  await app.reload()
  await takeScreenshot('workshop/loading')
})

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
    await mockParts(page, { pockets: samplePockets.slice(0, 2) })
    await app.mockOperation('GetLeaderBoard', (route) => route.fulfill({ json: { data: leaderboard } }))
    await app.reload()
    await openWorkshopTab(2)
    await takeScreenshot('workshop/pockets-and-rank')
    await mockParts(page, { quickPlayPartCount: 80, sets: setNames, pockets: samplePockets })
    await app.reload()
    await openWorkshopTab(0)
    await takeScreenshot('workshop/scan-among-others')
    await openWorkshopTab(1)
    await takeScreenshot('workshop/sets')
    await openWorkshopTab(2)
    await takeScreenshot('workshop/pockets')
  },
  devices.inTwoLanguages,
)

async function overrideScan(app: App, change: Partial<Scan>): Promise<void> {
  await app.mockOperation('UserPartsData', async (route) => {
    const response = await route.fetch()
    const json = (await response.json()) as { data: UserPartsDataQuery }
    Object.assign(json.data.user_parts_data?.current_scan ?? {}, change)
    await route.fulfill({ response, json })
  })
}
