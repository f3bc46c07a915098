import { looks, screens } from './screens'

screens(
  'first run',
  async ({ app, page, show, say }) => {
    await app.openAsNew()
    const next = page.getByRole('button', { name: say('Next'), exact: true })
    await next.waitFor()
    await page.waitForTimeout(1500)
    await show('first-run/welcome')
    await next.tap()
    await page.getByRole('button', { name: say('Animals') }).tap()
    await page.waitForTimeout(1200)
    await show('first-run/genres')
    await next.tap()
    await page.waitForTimeout(1200)
    await show('first-run/hand')
    await page.getByRole('button', { name: say('Yes! Let’s scan') }).tap()
    await page.waitForTimeout(2000)
    await show('first-run/spread')
  },
  looks.inAllLanguages,
)

screens(
  'first run by ways',
  async ({ app, page, show, say }) => {
    await page.addInitScript(() => {
      localStorage.setItem('devConfigEnabledKey', 'true')
      localStorage.setItem('ftue_game_variation', '"enabled"')
    })
    await app.openAsNew()
    const next = page.getByRole('button', { name: say('Next'), exact: true })
    await next.tap()
    await page.waitForTimeout(1200)
    await show('first-run/ways')
    await next.tap()
    await page.getByRole('button', { name: say('Nope! (Try demo)') }).tap()
    await page.waitForTimeout(1500)
    await show('first-run/demo')
    await app.openAsNew()
    await page.getByTestId('notificationPrompt').waitFor()
    await page.waitForTimeout(1500)
    await show('first-run/notifications')
  },
  looks.inAllLanguages,
)
