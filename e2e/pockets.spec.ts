import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Locator } from '@playwright/test'
import sharp from 'sharp'
import { type App, expect, test } from './app'
import { fakeCamera, writeCameraVideo } from './camera'
import { runFolder } from './run-folder'

const film = join(runFolder, `code-${process.pid}.mjpeg`)
// The browser asks for the size of its pictures once.
const size = 960
const nothing = { width: size, height: size, channels: 3, background: '#888' } as const
writeCameraVideo(await sharp({ create: nothing }).jpeg().toBuffer(), film)
test.use({ ...fakeCamera(film), permissions: ['camera', 'clipboard-read', 'clipboard-write'] })

const dialog = ({ page }: App) => page.getByRole('alertdialog')
const pockets = ({ visiblePage }: App) => visiblePage.getByTestId(/^pmScansFeedScan_/)

/** Picks one pocket by its number, and hands it over. */
async function offerPocket(phone: App, number: number): Promise<Locator> {
  await phone.tapRow('Transfer')
  await phone.visiblePage.getByRole('button', { name: `Pocket #${number}` }).tap()
  await phone.row('Transfer').last().tap()
  const code = phone.page.getByAltText('qr code')
  await expect(code).toBeVisible()
  return code
}

test('pockets go from one phone to another, by code and by link, and nothing is lost on the way', async ({
  app: sender,
  friend: receiver,
}) => {
  test.slow()
  await sender.open()
  await sender.seedPockets('01', '01')
  await sender.selectTab('Workshop')
  await sender.page.getByRole('tab', { name: 'Pockets' }).tap()
  await sender.tapRow('Explore')
  await expect(pockets(sender)).toHaveCount(2)

  // A list for spreadsheets.
  await sender.tapRow('Export')
  await sender.visiblePage.getByRole('button', { name: 'Pocket #1' }).tap()
  await sender.row('Export').last().tap()
  const download = sender.page.waitForEvent('download')
  await sender.page.getByRole('dialog').getByRole('button', { name: 'Stavlin' }).tap()
  const list = await download
  expect(list.suggestedFilename()).toBe('vurorevizi-parts.csv')
  expect(await readFile(await list.path(), 'utf8')).toContain('Scan number,Scan name')

  // The other phone is held over the code.
  const code = await offerPocket(sender, 2)
  const seen = sharp(await code.screenshot({ animations: 'disabled' })).extend({
    top: 90,
    bottom: 90,
    left: 90,
    right: 90,
    background: '#fff',
  })
  writeCameraVideo(
    await sharp(await seen.toBuffer())
      .resize(size, size)
      .jpeg()
      .toBuffer(),
    film,
  )
  await receiver.openPage('/scansFeed', {})
  await receiver.tapRow('Receive')
  await expect(dialog(receiver)).toContainText('1 scan')

  // The pocket arrives, but the network goes before anybody says so.
  let lost = 0
  await receiver.page.route('/graphql', async (route) => {
    if (route.request().postDataJSON().operationName !== 'AcceptImport' || lost === 2) return route.fallback()
    if (lost++ === 0) await route.fetch()
    await route.abort()
  })
  await dialog(receiver).getByRole('button', { name: 'Receive' }).tap()
  await expect(dialog(receiver)).toContainText('Something went wrong')
  await dialog(receiver).getByRole('button', { name: 'Try again' }).tap()
  await expect(dialog(receiver)).toBeHidden()
  await expect(pockets(receiver)).toHaveCount(1)

  // The phone that shows the code learns of it by itself.
  await expect(code).toBeHidden()
  await expect(pockets(sender)).toHaveCount(1)
  await expect(sender.heading('Being transferred')).toBeHidden()

  // By link: refused, then taken back.
  await offerPocket(sender, 1)
  await sender.page.getByRole('dialog').getByRole('button', { name: 'Transfer' }).tap()
  await expect(sender.page.getByText('Link copied')).toBeVisible()
  const link = await sender.page.evaluate(() => navigator.clipboard.readText())
  await receiver.open(link)
  await expect(dialog(receiver)).toContainText('1 scan')
  await dialog(receiver).getByRole('button', { name: 'Not now' }).tap()
  await sender.pressBack()
  await expect(sender.heading('Being transferred')).toBeVisible()
  await sender.tapRow('Cancel')
  await expect(sender.heading('Being transferred')).toBeHidden()
  await expect(pockets(sender)).toHaveCount(1)
  await receiver.open(link)
  await expect(dialog(receiver)).toContainText('transferred or taken back')
})
