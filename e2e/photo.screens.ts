import { cameraOver } from './camera'
import { screens } from './screens'
import { test } from './app'

test.use(cameraOver('01'))

screens('photo', async ({ app, page, show }) => {
  await app.openPage('/takeCraftPhotoScreen', {
    ideaId: 'x',
    ideaName: 'Toasty',
    ideaImageUrl: '/pictures/ideas/toast-robot.webp',
  })
  await page.getByRole('button', { name: /Take photo|Foto machen/ }).isEnabled()
  await show('photo')
})
