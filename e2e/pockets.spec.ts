import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Locator } from '@playwright/test'
import sharp from 'sharp'
import { type App, expect, test } from './app'
import { fakeCamera, writeCameraVideo } from './camera'
import { runFolder } from './run-folder'

const cameraVideo = join(runFolder, `code-${process.pid}.mjpeg`)
// The browser reads the size of the camera's picture only once, so all pictures need the same size.
const cameraSizePx = 960
const emptyPicture = { width: cameraSizePx, height: cameraSizePx, channels: 3, background: '#888' } as const
writeCameraVideo(await sharp({ create: emptyPicture }).jpeg().toBuffer(), cameraVideo)
test.use({ ...fakeCamera(cameraVideo), permissions: ['camera', 'clipboard-read', 'clipboard-write'] })

const dialog = ({ page }: App) => page.getByRole('alertdialog')
const pockets = ({ visiblePage }: App) => visiblePage.getByTestId(/^pmScansFeedScan_/)

/** Starts the transfer of the pocket with this number. Returns the QR code for the receiver. */
async function offerPocket(phone: App, number: number): Promise<Locator> {
  await phone.tapButton('Transfer')
  await phone.visiblePage.getByRole('button', { name: `Pocket #${number}` }).tap()
  await phone.button('Transfer').last().tap()
  const code = phone.page.getByAltText('qr code')
  await expect(code).toBeVisible()
  return code
}

test('pockets are transferred from one phone to another, by code and by link, and none gets lost', async ({
  app: sender,
  friend: receiver,
}) => {
  test.slow()
  await sender.open()
  await sender.seedPockets('01', '01')
  await sender.selectTab('Workshop')
  await sender.page.getByRole('tab', { name: 'Pockets' }).tap()
  await sender.tapButton('Explore')
  await expect(pockets(sender)).toHaveCount(2)

  // The user exports a parts list for spreadsheets.
  await sender.tapButton('Export')
  await sender.visiblePage.getByRole('button', { name: 'Pocket #1' }).tap()
  await sender.button('Export').last().tap()
  const download = sender.page.waitForEvent('download')
  await sender.page.getByRole('dialog').getByRole('button', { name: 'Stavlin' }).tap()
  const partList = await download
  expect(partList.suggestedFilename()).toBe('vurorevizi-parts.csv')
  expect(await readFile(await partList.path(), 'utf8')).toContain('Scan number,Scan name')

  // The other phone scans the QR code.
  const code = await offerPocket(sender, 2)
  const codePhoto = sharp(await code.screenshot({ animations: 'disabled' })).extend({
    top: 90,
    bottom: 90,
    left: 90,
    right: 90,
    background: '#fff',
  })
  writeCameraVideo(
    await sharp(await codePhoto.toBuffer())
      .resize(cameraSizePx, cameraSizePx)
      .jpeg()
      .toBuffer(),
    cameraVideo,
  )
  await receiver.openPage('/scansFeed', {})
  await receiver.tapButton('Receive')
  await expect(dialog(receiver)).toContainText('1 scan')

  // The server transfers the pocket, but its response is lost. The next request doesn't reach the server.
  let lostResponseCount = 0
  await receiver.mockOperation('AcceptImport', async (route) => {
    if (lostResponseCount === 2) return route.fallback()
    if (lostResponseCount++ === 0) await route.fetch()
    await route.abort()
  })
  await dialog(receiver).getByRole('button', { name: 'Receive' }).tap()
  await expect(dialog(receiver)).toContainText('Something went wrong')
  await dialog(receiver).getByRole('button', { name: 'Try again' }).tap()
  await expect(dialog(receiver)).toBeHidden()
  await expect(pockets(receiver)).toHaveCount(1)

  // The phone that shows the code notices the transfer by itself.
  await expect(code).toBeHidden()
  await expect(pockets(sender)).toHaveCount(1)
  await expect(sender.heading('Being transferred')).toBeHidden()

  // The sender shares a link to the pocket. The receiver declines the pocket, and the sender cancels the
  // transfer.
  await offerPocket(sender, 1)
  await sender.page.getByRole('dialog').getByRole('button', { name: 'Transfer' }).tap()
  await expect(sender.page.getByText('Link copied')).toBeVisible()
  const link = await sender.page.evaluate(() => navigator.clipboard.readText())
  await receiver.open(link)
  await expect(dialog(receiver)).toContainText('1 scan')
  await dialog(receiver).getByRole('button', { name: 'Not now' }).tap()
  await sender.pressBack()
  await expect(sender.heading('Being transferred')).toBeVisible()
  await sender.tapButton('Cancel')
  await expect(sender.heading('Being transferred')).toBeHidden()
  await expect(pockets(sender)).toHaveCount(1)
  await receiver.open(link)
  await expect(dialog(receiver)).toContainText('transferred or taken back')
})
