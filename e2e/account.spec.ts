import type { Page } from '@playwright/test'
import { App, expect, test } from './app'

/** Returns an address that is new to the server in every run. */
const uniqueEmail = () => `${crypto.randomUUID()}@example.org`

/** Opens the provider's sign-in page from the user's profile. */
async function chooseProvider({ page, visiblePage }: App, provider = 'Google'): Promise<void> {
  await visiblePage.getByTestId('userProfileSignInButton').tap()
  const sheet = page.getByTestId('signInSheet')
  await sheet.getByRole('switch').check()
  await sheet.getByRole('button', { name: `Sign in with ${provider}` }).tap()
}

/** Signs in from the user's profile, through the provider's popup window. */
async function signIn(app: App, email: string, provider?: string): Promise<void> {
  const popup = app.page.waitForEvent('popup')
  await chooseProvider(app, provider)
  await giveConsent(await popup, email)
}

async function giveConsent(consentPage: Page, email: string): Promise<void> {
  await consentPage.getByLabel('E-mail address').fill(email)
  await consentPage.getByLabel('Password').fill('brick by brick')
  await consentPage.getByRole('button', { name: 'Agree and continue' }).tap()
}

/** Signs the user out from their profile. */
async function signOut(app: App): Promise<void> {
  await app.visiblePage.getByTestId('myProfileSettingsButton').tap()
  await app.visiblePage.getByTestId('settingsAccountButton').tap()
  await app.tapButton('Sign out')
  await app.page.getByTestId('accountLogoutConfirmButton').tap()
  await expect(app.visiblePage.getByTestId('userProfileSignInButton')).toBeVisible()
}

const usernameOf = (app: App) => app.visiblePage.getByTestId('userProfileUsernameText')

test('signing in brings a user’s bricks, photos and name to another device', async ({
  app,
  friend: tablet,
}) => {
  test.slow()
  const email = uniqueEmail()
  await app.open()
  await app.seedPile()
  await app.seedPost()
  await app.selectTab('Profile')
  await signIn(app, email)

  // The user chooses a name: first one that is taken, then a free one.
  const sheet = app.page.getByTestId('completeProfileSheet')
  const nameField = sheet.getByRole('textbox')
  await nameField.fill('frida.knopf')
  await expect(sheet.getByText('This name is already taken')).toBeVisible()
  await expect(sheet.getByRole('button', { name: 'Next' })).toBeDisabled()
  const name = `frida_${Date.now() % 1e6}`
  await nameField.fill(`${name}! `)
  await expect(nameField).toHaveValue(name)
  // The app saves the name while the user types it. The "Next" button is busy until the name is saved.
  const nextButton = sheet.getByRole('button', { name: 'Next' })
  await expect(nextButton).not.toHaveAttribute('aria-busy')
  await nextButton.tap()
  // The camera beside the picture opens the same menu as the picture.
  await sheet.getByRole('button', { name: 'Change photo' }).locator('+ *').tap()
  await app.page.getByTestId('stavlinBottomMenuCloseButton').tap()
  await sheet.getByRole('button', { name: 'Done' }).tap()
  await expect(usernameOf(app)).toHaveText(`@${name}`)

  await tablet.open()
  await tablet.selectTab('Profile')
  await expect(usernameOf(tablet)).not.toHaveText(`@${name}`)
  await signIn(tablet, email)
  await expect(usernameOf(tablet)).toHaveText(`@${name}`)
  await expect(tablet.visiblePage.getByTestId('userProfilePhotoCell')).toHaveCount(1)
  await tablet.selectTab('Workshop')
  await expect(tablet.visiblePage.getByText(/\d+ bricks/).first()).toBeVisible()
})

test('the profile page says above the phone’s keyboard that a name is taken', async ({ app }) => {
  await app.openPage('/profileEditScreen', {}, 'profile')
  await app.visiblePage.getByRole('textbox').fill('frida.knopf')
  const message = app.visiblePage.getByRole('status').filter({ hasText: 'This name is already taken' })
  await expect(message).toBeVisible()
  // The keyboard covers the lower half of the screen.
  expect((await message.boundingBox())!.y).toBeLessThan(400)
})

test('signing out keeps everything in the account; deleting the account removes it on every device', async ({
  app,
  friend: tablet,
}) => {
  test.slow()
  const email = uniqueEmail()
  for (const device of [app, tablet]) {
    await device.open()
    await device.selectTab('Profile')
    await signIn(device, email)
    const laterButton = device.page.getByTestId('completeProfileSheet').getByRole('button', { name: 'Later' })
    // Signing in can take long: the server hashes the password, then the app loads all the user's data.
    await laterButton.tap({ timeout: 60_000 })
  }
  const name = await usernameOf(app).innerText()
  await expect(usernameOf(tablet)).toHaveText(name)

  // A photo posted on one device appears on the other one when the user opens the profile again.
  const photos = app.visiblePage.getByTestId('userProfilePhotoCell')
  await expect(app.visiblePage.getByText('Every time you take a photo')).toBeVisible()
  await tablet.seedPost()
  await app.selectTab('Feed')
  await app.selectTab('Profile')
  await expect(photos).toHaveCount(1)
  await app.hideAndShow(async () => void (await tablet.seedPost()))
  await expect(photos).toHaveCount(2)

  // Tapping a notification opens the page that it links to, even while the scanner is open.
  await app.selectTab('Workshop')
  await app.tapButton('Scan for a quick play')
  await expect(app.page.getByText('Spread the bricks out')).toBeVisible()
  await app.tapNotification('stavlin://me')
  await signOut(app)
  await expect(usernameOf(app)).not.toHaveText(name)
  await app.selectTab('Workshop')
  await expect(app.heading('Workshop')).toBeVisible()
  await tablet.selectTab('Profile')
  await tablet.reload()
  await expect(usernameOf(tablet)).toHaveText(name)

  await tablet.visiblePage.getByTestId('myProfileSettingsButton').tap()
  await tablet.visiblePage.getByTestId('settingsAccountButton').tap()
  await tablet.visiblePage.getByTestId('accountDeleteButton').tap()
  await tablet.page.getByTestId('accountDeleteConfirmButton').tap()
  await expect(tablet.visiblePage.getByTestId('userProfileSignInButton')).toBeVisible()
  await expect(usernameOf(tablet)).not.toHaveText(name)
  await app.openPage('/userProfileScreen', { source: 'photo', username: name.slice(1) })
  await expect(app.visiblePage.getByTestId('publicUserProfileDeletedTitle')).toBeVisible()
})

test('after the browser has deleted its storage, a user still finds their bricks, unless they signed out', async ({
  app,
  browser,
}) => {
  test.slow()
  /**
   * After a week without a visit, Safari deletes everything that the app has stored, except the server's
   * cookies.
   */
  const returnAfterAWeek = async ({ page }: App) => {
    const cookies = await page.context().cookies()
    await page.context().close()
    const context = await browser.newContext({ storageState: { cookies, origins: [] } })
    const returningUser = new App(await context.newPage())
    await returningUser.openAsNewUser()
    await enterAsKnownUser(returningUser)
    return returningUser
  }
  const enterAsKnownUser = async (returningUser: App) => {
    await returningUser.page.getByTestId('notificationPrompt').getByRole('button', { name: 'Not now' }).tap()
    await expect(returningUser.page.getByTestId('firstRun')).toHaveCount(0)
    await returningUser.selectTab('Workshop')
  }
  const brickCountOf = ({ visiblePage }: App) => visiblePage.getByText(/\d+ bricks/).first()

  await app.openAsNewUser()
  await expect(app.page.getByTestId('firstRun')).toBeVisible()
  await app.seedPile()
  const secondVisit = await returnAfterAWeek(app)
  await expect(brickCountOf(secondVisit)).toBeVisible()

  // When the browser deletes the storage while the app is open, the app saves its session again.
  await secondVisit.page.evaluate(() => localStorage.clear())
  await secondVisit.selectTab('Feed')
  await expect.poll(() => secondVisit.page.evaluate(() => localStorage.getItem('session'))).toBeTruthy()
  await secondVisit.reload()
  await enterAsKnownUser(secondVisit)
  await expect(brickCountOf(secondVisit)).toBeVisible()

  await secondVisit.selectTab('Profile')
  await signIn(secondVisit, uniqueEmail())
  await secondVisit.page.getByTestId('completeProfileSheet').getByRole('button', { name: 'Later' }).tap()
  const signedInVisit = await returnAfterAWeek(secondVisit)
  await expect(brickCountOf(signedInVisit)).toBeVisible()

  await signedInVisit.selectTab('Profile')
  await signOut(signedInVisit)
  const visitAfterSignOut = await returnAfterAWeek(signedInVisit)
  await expect(visitAfterSignOut.button('Scan for a quick play')).toBeVisible()
  await expect(brickCountOf(visitAfterSignOut)).toHaveCount(0)
  await visitAfterSignOut.page.context().close()
})

test('a user who never signed in can delete everything they have posted', async ({ app, friend }) => {
  await app.open()
  await app.selectTab('Profile')
  await app.visiblePage.getByTestId('myProfileSettingsButton').tap()
  await app.visiblePage.getByTestId('settingsAccountButton').tap()
  const deleteButton = app.visiblePage.getByTestId('accountDeleteButton')
  await expect(app.button('Sign in')).toBeVisible()
  await expect(deleteButton).toHaveCount(0)

  const { author } = await app.seedPost()
  await friend.openPage('/userProfileScreen', { source: 'photo', username: author })
  const friendMenuButton = friend.visiblePage.getByTestId('publicUserProfileContextMenu')
  await expect(friendMenuButton).toBeVisible()
  await app.pressBack()
  await app.visiblePage.getByTestId('settingsAccountButton').tap()
  await deleteButton.tap()
  await app.page.getByTestId('accountDeleteConfirmButton').tap()
  await expect(usernameOf(app)).not.toHaveText(`@${author}`)
  // The friend's phone still shows the profile, but there is nobody left to block.
  await friendMenuButton.tap()
  await friend.page.getByRole('button', { name: `Block @${author}` }).tap()
  await expect(friend.visiblePage.getByTestId('publicUserProfileDeletedTitle')).toBeVisible()
  await friend.openPage('/userProfileScreen', { source: 'photo', username: author })
  await expect(friend.visiblePage.getByTestId('publicUserProfileDeletedTitle')).toBeVisible()
})

test('a sign-in that loses the network halfway loses no data, and continues by itself', async ({
  app,
  page,
}) => {
  await app.open()
  await app.seedPost()
  await app.selectTab('Profile')
  const name = await usernameOf(app).innerText()
  await app.mockOperation('MergeProfiles', (route) => route.abort())
  await signIn(app, uniqueEmail(), 'Facebook')
  await expect(page.getByText('Something went wrong. Try again')).toBeVisible()
  await expect(usernameOf(app)).toHaveText(name)

  await page.unrouteAll()
  await app.reload()
  await expect(page.getByTestId('completeProfileSheet')).toBeVisible()
  await page.getByTestId('completeProfileSheet').getByRole('button', { name: 'Later' }).tap()
  await expect(app.visiblePage.getByTestId('userProfileSignInButton')).toHaveCount(0)
  await expect(usernameOf(app)).toHaveText(name)
  await expect(app.visiblePage.getByTestId('userProfilePhotoCell')).toHaveCount(1)
})

test('when the browser blocks the sign-in window, the provider leads back to the page the user was on', async ({
  app,
  page,
}) => {
  await page.addInitScript(() => (window.open = () => null))
  await app.open()
  await app.selectTab('Profile')
  await chooseProvider(app)
  await page.getByRole('button', { name: 'Cancel' }).tap()
  await expect(app.visiblePage.getByTestId('userProfileSignInButton')).toBeVisible()

  await chooseProvider(app)
  await giveConsent(page, uniqueEmail())
  await page.getByTestId('completeProfileSheet').getByRole('button', { name: 'Later' }).tap()
  await expect(app.visiblePage.getByTestId('userProfileScreen')).toBeVisible()
  await app.pressBack()
  await expect(app.heading('Workshop')).toBeVisible()
})
