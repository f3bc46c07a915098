import { devices, screens } from './screens'

screens(
  'first run',
  async ({ app, page, takeScreenshot, translate }) => {
    await app.openAsNewUser()
    const next = page.getByRole('button', { name: translate('Next'), exact: true })
    await next.waitFor()
    await page.waitForTimeout(1500)
    await takeScreenshot('first-run/welcome')
    await next.tap()
    await page.getByRole('button', { name: translate('Animals') }).tap()
    await page.waitForTimeout(1200)
    await takeScreenshot('first-run/genres')
    await next.tap()
    await page.waitForTimeout(1200)
    await takeScreenshot('first-run/hand')
    await page.getByRole('button', { name: translate('Yes! Let’s scan') }).tap()
    await page.waitForTimeout(2000)
    await takeScreenshot('first-run/spread')
  },
  devices.inAllLanguages,
)

screens(
  'first run with the choice of a mode',
  async ({ app, page, takeScreenshot, translate }) => {
    await page.addInitScript(() => {
      localStorage.setItem('devConfigEnabledKey', 'true')
      localStorage.setItem('ftue_game_variation', '"enabled"')
    })
    await app.openAsNewUser()
    const next = page.getByRole('button', { name: translate('Next'), exact: true })
    await next.tap()
    await page.waitForTimeout(1200)
    await takeScreenshot('first-run/ways')
    await next.tap()
    await page.getByRole('button', { name: translate('Nope! (Try demo)') }).tap()
    await page.waitForTimeout(1500)
    await takeScreenshot('first-run/demo')
    await app.openAsNewUser()
    await page.getByTestId('notificationPrompt').waitFor()
    await page.waitForTimeout(1500)
    await takeScreenshot('first-run/notifications')
  },
  devices.inAllLanguages,
)
