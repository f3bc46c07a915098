import { DeclareScansExport } from '../src/features/pockets/operations.generated'
import { App } from './app'
import { mockParts, samplePockets } from './mock-parts'
import { devices, screens } from './screens'

screens(
  'pockets',
  async ({ app, page, takeScreenshot }) => {
    await app.open()
    await app.openPage('/scansFeed', {})
    await takeScreenshot('pockets/none')
    await mockParts(page, { pockets: samplePockets, transferredPocketCount: 3 })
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
  devices.inTwoLanguages,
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
  devices.inTwoLanguages,
)
