import { cameraOver } from './camera'
import { screens, test } from './screens'

test.use(cameraOver('01'))

screens('photo of a build', async ({ app, page, takeScreenshot, translate }) => {
  await app.openPage('/takeCraftPhotoScreen', {
    ideaId: 'toast-robot',
    ideaName: 'Toasty',
    ideaImageUrl: '/pictures/ideas/toast-robot.webp',
  })
  const shutter = page.getByTestId('takePhotoButton')
  await page.waitForFunction(() => !document.querySelector('[data-testid=takePhotoButton]:disabled'))
  await takeScreenshot('photo/aim')
  await shutter.tap()
  await page.getByTestId('pzlResultSubmitButton').waitFor()
  await takeScreenshot('photo/taken')
  await app.mockOperation('SaveUserCraft', async (route) => {
    const craft = {
      id: 'post',
      created_at: new Date().toISOString(),
      review_status: 'PENDING',
      media: null,
      author: null,
      buildable: { __typename: 'POMMoc', id: 'toast-robot', name: 'Toasty', type: 'pom_moc' },
    }
    await route.fulfill({ json: { data: { save_pom_user_craft: { craft } } } })
  })
  await page.getByTestId('pzlResultSubmitButton').tap()
  await page.getByTestId('craftPosted').waitFor()
  await page.waitForTimeout(1000)
  await takeScreenshot('photo/posted')
  await page.getByRole('button', { name: translate('Share'), exact: true }).tap()
  await takeScreenshot('photo/share')
})
