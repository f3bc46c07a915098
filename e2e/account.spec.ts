import type { Page } from '@playwright/test'
import { App, expect, test } from './app'

/** Somebody whom the server has never seen, however often the road is walked. */
const newAddress = () => `${crypto.randomUUID()}@example.org`

/** From the profile to the provider. */
async function chooseProvider({ page, visiblePage }: App, provider = 'Google'): Promise<void> {
  await visiblePage.getByTestId('userProfileSignInButton').tap()
  const sheet = page.getByTestId('signInSheet')
  await sheet.getByRole('switch').check()
  await sheet.getByRole('button', { name: `Sign in with ${provider}` }).tap()
}

/** Through the provider's own window. */
async function signIn(app: App, address: string, provider?: string): Promise<void> {
  const opened = app.page.waitForEvent('popup')
  await chooseProvider(app, provider)
  await agree(await opened, address)
}

async function agree(consent: Page, address: string): Promise<void> {
  await consent.getByLabel('E-mail address').fill(address)
  await consent.getByLabel('Password').fill('brick by brick')
  await consent.getByRole('button', { name: 'Agree and continue' }).tap()
}

/** From their profile. */
async function signOut(app: App): Promise<void> {
  await app.visiblePage.getByTestId('myProfileSettingsButton').tap()
  await app.visiblePage.getByTestId('settingsAccountButton').tap()
  await app.tapRow('Sign out')
  await app.page.getByTestId('accountLogoutConfirmButton').tap()
  await expect(app.visiblePage.getByTestId('userProfileSignInButton')).toBeVisible()
}

const nameOf = (app: App) => app.visiblePage.getByTestId('userProfileUsernameText')

test('what nobody in particular has made is found again after signing in elsewhere', async ({
  app,
  friend: tablet,
}) => {
  test.slow()
  const address = newAddress()
  await app.open()
  await app.seedPile()
  await app.seedPost()
  await app.selectTab('Profile')
  await signIn(app, address)

  // A name of one's own: taken, then free.
  const sheet = app.page.getByTestId('completeProfileSheet')
  const field = sheet.getByRole('textbox')
  await field.fill('frida.knopf')
  await expect(sheet.getByText('This name is already taken')).toBeVisible()
  await expect(sheet.getByRole('button', { name: 'Next' })).toBeDisabled()
  const name = `frida_${Date.now() % 1e6}`
  await field.fill(`${name}! `)
  await expect(field).toHaveValue(name)
  // It is kept while it is typed.
  const next = sheet.getByRole('button', { name: 'Next' })
  await expect(next).not.toHaveAttribute('aria-busy')
  await next.tap()
  await sheet.getByRole('button', { name: 'Done' }).tap()
  await expect(nameOf(app)).toHaveText(`@${name}`)

  await tablet.open()
  await tablet.selectTab('Profile')
  await expect(nameOf(tablet)).not.toHaveText(`@${name}`)
  await signIn(tablet, address)
  await expect(nameOf(tablet)).toHaveText(`@${name}`)
  await expect(tablet.visiblePage.getByTestId('userProfilePhotoCell')).toHaveCount(1)
  await tablet.selectTab('Workshop')
  await expect(tablet.visiblePage.getByText(/\d+ bricks/).first()).toBeVisible()
})

test('signing out leaves all in the account, deleting takes it everywhere', async ({
  app,
  friend: tablet,
}) => {
  test.slow()
  const address = newAddress()
  for (const device of [app, tablet]) {
    await device.open()
    await device.selectTab('Profile')
    await signIn(device, address)
    const later = device.page.getByTestId('completeProfileSheet').getByRole('button', { name: 'Later' })
    // A password keeps a core busy, and then all that is theirs has to come.
    await later.tap({ timeout: 60_000 })
  }
  const name = await nameOf(app).innerText()
  await expect(nameOf(tablet)).toHaveText(name)

  // What is posted on one device stands in the profile on the other with the next visit.
  const photos = app.visiblePage.getByTestId('userProfilePhotoCell')
  await expect(app.visiblePage.getByText('Every time you take a photo')).toBeVisible()
  await tablet.seedPost()
  await app.selectTab('Feed')
  await app.selectTab('Profile')
  await expect(photos).toHaveCount(1)
  await app.hideAndShow(async () => void (await tablet.seedPost()))
  await expect(photos).toHaveCount(2)

  // A notification leads away from what is open.
  await app.selectTab('Workshop')
  await app.tapRow('Scan for a quick play')
  await expect(app.page.getByText('Spread the bricks out')).toBeVisible()
  await app.tapNotification('stavlin://me')
  await signOut(app)
  await expect(nameOf(app)).not.toHaveText(name)
  await app.selectTab('Workshop')
  await expect(app.heading('Workshop')).toBeVisible()
  await tablet.selectTab('Profile')
  await tablet.reload()
  await expect(nameOf(tablet)).toHaveText(name)

  await tablet.visiblePage.getByTestId('myProfileSettingsButton').tap()
  await tablet.visiblePage.getByTestId('settingsAccountButton').tap()
  await tablet.visiblePage.getByTestId('accountDeleteButton').tap()
  await tablet.page.getByTestId('accountDeleteConfirmButton').tap()
  await expect(tablet.visiblePage.getByTestId('userProfileSignInButton')).toBeVisible()
  await expect(nameOf(tablet)).not.toHaveText(name)
  await app.openPage('/userProfileScreen', { source: 'photo', username: name.slice(1) })
  await expect(app.visiblePage.getByTestId('publicUserProfileDeletedTitle')).toBeVisible()
})

test('what the browser has deleted is there again, until somebody signs out', async ({ app, browser }) => {
  test.slow()
  /** Safari deletes all that the app has stored after a week without a visit, but not the server's cookies. */
  const comeAfterAWeek = async ({ page }: App) => {
    const cookies = await page.context().cookies()
    await page.context().close()
    const context = await browser.newContext({ storageState: { cookies, origins: [] } })
    const later = new App(await context.newPage())
    await later.openAsNewUser()
    await comeBack(later)
    return later
  }
  const comeBack = async (later: App) => {
    await later.page.getByTestId('notificationPrompt').getByRole('button', { name: 'Not now' }).tap()
    await expect(later.page.getByTestId('firstRun')).toHaveCount(0)
    await later.selectTab('Workshop')
  }
  const bricksOf = ({ visiblePage }: App) => visiblePage.getByText(/\d+ bricks/).first()

  await app.openAsNewUser()
  await expect(app.page.getByTestId('firstRun')).toBeVisible()
  await app.seedPile()
  const back = await comeAfterAWeek(app)
  await expect(bricksOf(back)).toBeVisible()

  // The browser deletes it under an open tab, which then stores its session anew.
  await back.page.evaluate(() => localStorage.clear())
  await back.selectTab('Feed')
  await expect.poll(() => back.page.evaluate(() => localStorage.getItem('session'))).toBeTruthy()
  await back.reload()
  await comeBack(back)
  await expect(bricksOf(back)).toBeVisible()

  await back.selectTab('Profile')
  await signIn(back, newAddress())
  await back.page.getByTestId('completeProfileSheet').getByRole('button', { name: 'Later' }).tap()
  const signedIn = await comeAfterAWeek(back)
  await expect(bricksOf(signedIn)).toBeVisible()

  await signedIn.selectTab('Profile')
  await signOut(signedIn)
  const next = await comeAfterAWeek(signedIn)
  await expect(next.row('Scan for a quick play')).toBeVisible()
  await expect(bricksOf(next)).toHaveCount(0)
  await next.page.context().close()
})

test('who never signed in can take back all that they have left', async ({ app, friend }) => {
  await app.open()
  await app.selectTab('Profile')
  await app.visiblePage.getByTestId('myProfileSettingsButton').tap()
  await app.visiblePage.getByTestId('settingsAccountButton').tap()
  const deletion = app.visiblePage.getByTestId('accountDeleteButton')
  await expect(app.row('Sign in')).toBeVisible()
  await expect(deletion).toHaveCount(0)

  const { author } = await app.seedPost()
  await app.pressBack()
  await app.visiblePage.getByTestId('settingsAccountButton').tap()
  await deletion.tap()
  await app.page.getByTestId('accountDeleteConfirmButton').tap()
  await expect(nameOf(app)).not.toHaveText(`@${author}`)
  await friend.openPage('/userProfileScreen', { source: 'photo', username: author })
  await expect(friend.visiblePage.getByTestId('publicUserProfileDeletedTitle')).toBeVisible()
})

test('a sign-in whose network goes in the middle loses nothing and goes on by itself', async ({
  app,
  page,
}) => {
  await app.open()
  await app.seedPost()
  await app.selectTab('Profile')
  const name = await nameOf(app).innerText()
  await page.route('**/graphql', (route) =>
    route.request().postData()?.includes('MergeProfiles') ? route.abort() : route.fallback(),
  )
  await signIn(app, newAddress(), 'Facebook')
  await expect(page.getByText('Something went wrong. Try again')).toBeVisible()
  await expect(nameOf(app)).toHaveText(name)

  await page.unrouteAll()
  await app.reload()
  await expect(page.getByTestId('completeProfileSheet')).toBeVisible()
  await page.getByTestId('completeProfileSheet').getByRole('button', { name: 'Later' }).tap()
  await expect(app.visiblePage.getByTestId('userProfileSignInButton')).toHaveCount(0)
  await expect(nameOf(app)).toHaveText(name)
  await expect(app.visiblePage.getByTestId('userProfilePhotoCell')).toHaveCount(1)
})

test('where no window opens, the provider leads back to where the user was', async ({ app, page }) => {
  await page.addInitScript(() => (window.open = () => null))
  await app.open()
  await app.selectTab('Profile')
  await chooseProvider(app)
  await page.getByRole('button', { name: 'Cancel' }).tap()
  await expect(app.visiblePage.getByTestId('userProfileSignInButton')).toBeVisible()

  await chooseProvider(app)
  await agree(page, newAddress())
  await page.getByTestId('completeProfileSheet').getByRole('button', { name: 'Later' }).tap()
  await expect(app.visiblePage.getByTestId('userProfileScreen')).toBeVisible()
  await app.pressBack()
  await expect(app.heading('Workshop')).toBeVisible()
})
