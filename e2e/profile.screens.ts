import type { App } from './app'
import { devices, screens } from './screens'

screens('profiles', async ({ app, page, takeScreenshot }) => {
  await app.open()
  await openProfile(app)
  await takeScreenshot('profile/new')
  await page.getByTestId('userProfileFollowersCount').tap()
  await page.waitForTimeout(1000)
  await takeScreenshot('profile/no-followers')
  await app.pressBack()
  await app.seedPost()
  await app.reload()
  await openProfile(app)
  await takeScreenshot('profile/own')
  await page.getByTestId('userProfileSwitcherIdeasKey').tap()
  await takeScreenshot('profile/own-ideas')

  await app.openPage('/userProfileScreen', { source: 'photo', username: 'frida.knopf' })
  await app.visiblePage.getByTestId('userProfileFollowersCount').filter({ hasText: /\d/ }).waitFor()
  await takeScreenshot('profile/person')
  await app.visiblePage.evaluate((scrolled) => scrolled.scrollTo(0, 500))
  await takeScreenshot('profile/person-scrolled')
  await page.getByTestId('publicUserProfileContextMenu').tap()
  await takeScreenshot('profile/person-menu')
  await app.openPage('/userProfileScreen', { source: 'photo', userId: '1' })
  await page.getByTestId('publicUserProfileDeletedTitle').waitFor()
  await takeScreenshot('profile/person-deleted')
})

screens(
  'changing the profile',
  async ({ app, page, takeScreenshot }) => {
    await app.openPage('/profileEditScreen', {})
    await takeScreenshot('profile/edit')
    await page.locator('input').fill('frida.knopf')
    await page.locator('[aria-invalid=true]').waitFor()
    await takeScreenshot('profile/edit-name-taken')
    await app.visiblePage.getByRole('button').last().tap()
    await takeScreenshot('profile/edit-country')
    await page.keyboard.press('Escape')
    await app.visiblePage.getByRole('button').nth(1).tap()
    await takeScreenshot('profile/edit-picture')
  },
  devices.inAllLanguages,
)

screens(
  'signing in',
  async ({ app, page, takeScreenshot }) => {
    await page.goto(`/auth/google/start?challenge=${'c'.repeat(43)}&window`)
    await takeScreenshot('account/provider')
    await app.open()
    await app.seedPost()
    await openProfile(app)
    // Closes the profile's notice, unless the phone is small and shows a ribbon instead.
    const later = app.visiblePage.locator('section').getByRole('button').last()
    if (await later.isVisible()) await later.tap()
    await page.getByTestId('userProfileSignInButton').tap()
    const sheet = page.getByTestId('signInSheet')
    await sheet.locator('img').first().waitFor()
    await takeScreenshot('account/sign-in-photos')
    await sheet.getByRole('switch').check()
    const opened = page.waitForEvent('popup')
    await sheet.getByRole('button').nth(1).tap()
    const provider = await opened
    await provider.locator('[type=email]').fill(`frida${Date.now()}@example.org`)
    await provider.locator('[type=password]').fill('brick by brick')
    await provider.locator('button').first().tap()
    const completion = page.getByTestId('completeProfileSheet')
    await completion.waitFor()
    await takeScreenshot('profile/complete-name')
    await completion.getByRole('button').last().tap()
    await takeScreenshot('profile/complete-picture')
    await completion.getByRole('button').last().tap()
    await takeScreenshot('profile/signed-in')
    await app.openPage('/accountScreenScreen', {})
    await app.visiblePage.getByRole('button').nth(3).tap()
    await page.getByTestId('accountLogoutConfirmButton').tap({ trial: true })
    await takeScreenshot('account/sign-out')
    await page.getByTestId('stavlinBottomMenuCloseButton').tap()
    await page.getByTestId('accountDeleteButton').tap()
    await page.getByTestId('accountDeleteConfirmButton').tap({ trial: true })
    await takeScreenshot('account/delete')
  },
  devices.inAllLanguages,
)

screens(
  'account',
  async ({ app, page, takeScreenshot, translate }) => {
    await page.addInitScript("Object.defineProperty(Notification, 'permission', { value: 'default' })")
    await app.openPage('/settingsScreen', {})
    await takeScreenshot('account/settings')
    await page.getByTestId('settingsEditProfileCell').tap()
    await takeScreenshot('account/sign-in')
    await page.getByTestId('signInSheet').getByRole('button').first().tap()
    await page.waitForTimeout(500)
    await takeScreenshot('account/sign-in-reminded')
    await app.openPage('/accountScreenScreen', {})
    await takeScreenshot('account/account')
    await app.visiblePage.getByRole('button', { name: translate('Language') }).tap()
    await takeScreenshot('account/language')
    await app.pressBack()
    await app.visiblePage.getByRole('button', { name: translate('Notifications') }).tap()
    await page.waitForTimeout(1500)
    await takeScreenshot('account/notifications')
    await app.openPage('/aboutAppScreen', {})
    await takeScreenshot('account/about')
  },
  devices.inAllLanguages,
)

async function openProfile({ tabBar, visiblePage }: App): Promise<void> {
  await tabBar.getByRole('button').last().tap()
  await visiblePage.getByTestId('userProfileUsernameText').waitFor()
}
