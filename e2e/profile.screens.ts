import type { App } from './app'
import { looks, screens } from './screens'

screens('profiles', async ({ app, page, show }) => {
  await app.open()
  await openProfile(app)
  await show('profile/new')
  await page.getByTestId('userProfileFollowersCount').tap()
  await page.waitForTimeout(1000)
  await show('profile/no-followers')
  await app.pressBack()
  await app.havePost()
  await app.reload()
  await openProfile(app)
  await show('profile/own')
  await page.getByTestId('userProfileSwitcherIdeasKey').tap()
  await show('profile/own-ideas')

  await app.openPage('/userProfileScreen', { source: 'photo', username: 'frida.knopf' })
  await app.shownPage.getByTestId('userProfileFollowersCount').filter({ hasText: /\d/ }).waitFor()
  await show('profile/person')
  await app.shownPage.evaluate((scrolled) => scrolled.scrollTo(0, 500))
  await show('profile/person-scrolled')
  await page.getByTestId('publicUserProfileContextMenu').tap()
  await show('profile/person-menu')
  await app.openPage('/userProfileScreen', { source: 'photo', userId: '1' })
  await page.getByTestId('publicUserProfileDeletedTitle').waitFor()
  await show('profile/person-deleted')
})

screens(
  'changing the profile',
  async ({ app, page, show }) => {
    await app.openPage('/profileEditScreen', {})
    await show('profile/edit')
    await page.locator('input').fill('frida.knopf')
    await page.locator('[aria-invalid=true]').waitFor()
    await show('profile/edit-name-taken')
    await app.shownPage.getByRole('button').last().tap()
    await show('profile/edit-country')
    await page.keyboard.press('Escape')
    await app.shownPage.getByRole('button').nth(1).tap()
    await show('profile/edit-picture')
  },
  looks.inAllLanguages,
)

screens(
  'signing in',
  async ({ app, page, show }) => {
    await page.goto(`/auth/google/start?challenge=${'c'.repeat(43)}&window`)
    await show('account/provider')
    await app.open()
    await app.havePost()
    await openProfile(app)
    // A small phone shows a ribbon in the place of this card.
    const later = app.shownPage.locator('section').getByRole('button').last()
    if (await later.isVisible()) await later.tap()
    await page.getByTestId('userProfileSignInButton').tap()
    const sheet = page.getByTestId('signInSheet')
    await sheet.locator('img').first().waitFor()
    await show('account/sign-in-photos')
    await sheet.getByRole('switch').check()
    const opened = page.waitForEvent('popup')
    await sheet.getByRole('button').nth(1).tap()
    const provider = await opened
    await provider.locator('[type=email]').fill(`frida${Date.now()}@example.org`)
    await provider.locator('[type=password]').fill('brick by brick')
    await provider.locator('button').first().tap()
    const completion = page.getByTestId('completeProfileSheet')
    await completion.waitFor()
    await show('profile/complete-name')
    await completion.getByRole('button').last().tap()
    await show('profile/complete-picture')
    await completion.getByRole('button').last().tap()
    await show('profile/signed-in')
    await app.openPage('/accountScreenScreen', {})
    await app.shownPage.getByRole('button').nth(3).tap()
    await page.getByTestId('accountLogoutConfirmButton').tap({ trial: true })
    await show('account/sign-out')
    await page.getByTestId('stavlinBottomMenuCloseButton').tap()
    await page.getByTestId('accountDeleteButton').tap()
    await page.getByTestId('accountDeleteConfirmButton').tap({ trial: true })
    await show('account/delete')
  },
  looks.inAllLanguages,
)

screens(
  'account',
  async ({ app, page, show, say }) => {
    await page.addInitScript("Object.defineProperty(Notification, 'permission', { value: 'default' })")
    await app.openPage('/settingsScreen', {})
    await show('account/settings')
    await page.getByTestId('settingsEditProfileCell').tap()
    await show('account/sign-in')
    await page.getByTestId('signInSheet').getByRole('button').first().tap()
    await page.waitForTimeout(500)
    await show('account/sign-in-reminded')
    await app.openPage('/accountScreenScreen', {})
    await show('account/account')
    await app.shownPage.getByRole('button', { name: say('Language') }).tap()
    await show('account/language')
    await app.pressBack()
    await app.shownPage.getByRole('button', { name: say('Notifications') }).tap()
    await page.waitForTimeout(1500)
    await show('account/notifications')
    await app.openPage('/aboutAppScreen', {})
    await show('account/about')
  },
  looks.inAllLanguages,
)

async function openProfile({ tabBar, shownPage }: App): Promise<void> {
  await tabBar.getByRole('button').last().tap()
  await shownPage.getByTestId('userProfileUsernameText').waitFor()
}
