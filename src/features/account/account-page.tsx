import { useNavigator } from '../../core/navigation/navigator'
import { route } from '../../core/navigation/route'
import { useStateOf } from '../../core/use-state-of'
import {
  Cell,
  Dialog,
  openActionMenu,
  openConfirmDialog,
  openConfirmMenu,
  openDialog,
  showErrorToast,
  SwitchCell,
  TopBar,
} from '../../design-system'
import { type LanguageCode, languageNames, supportedLanguageCodes, getText, useText } from '../../l10n'
import { openNotificationPrompt } from '../onboarding'
import { AccountBloc } from './account-bloc'
import styles from './account-page.module.css'
import { openSignIn } from './sign-in-sheet'

export const accountRoute = route('/accountScreenScreen', {
  open: (services) => ({ account: new AccountBloc(services) }),
  page: AccountPage,
})

function AccountPage({ account }: { account: AccountBloc }) {
  const t = useText()
  const navigator = useNavigator()
  const { auth, profile, push, settings } = account.services
  const user = useStateOf(profile, ({ user }) => user)
  const isSigningOut = useStateOf(auth, ({ signOutStatus }) => signOutStatus === 'loading')
  const { locale, localeStatus, isMuted } = useStateOf(settings)
  const areNotificationsOn = useStateOf(push, ({ isEnabled }) => isEnabled)
  const signOut = async () => {
    if (await confirmSignOut()) onSignOutEnded(await account.signOut())
  }
  const deleteAccount = async () => {
    if (await confirmDeletion()) onSignOutEnded(await account.deleteAccount())
  }
  /** Returns to the profile, which shows the new anonymous user, or reports the error. */
  const onSignOutEnded = (hasSignedOut: boolean) => (hasSignedOut ? navigator.popToFirst() : showErrorToast())

  return (
    <>
      <TopBar title={t('Account')} onBack={() => navigator.pop()} backTestId="settingsBackButton" />
      <div className={styles.list}>
        <Cell
          hasArrow
          value={areNotificationsOn ? t('On') : t('Off')}
          onClick={() => void changeNotifications(account)}
        >
          {t('Notifications')}
        </Cell>
        <SwitchCell on={!isMuted} onChange={(isOn) => settings.changeMuted(!isOn)}>
          {t('Sounds')}
        </SwitchCell>
        <Cell
          hasArrow
          value={languageNames[locale]}
          isLoading={localeStatus === 'loading'}
          onClick={() => void changeLanguage(account)}
        >
          {t('Language')}
        </Cell>
        {user && !user.isBlocked && (
          <Cell
            hasArrow
            isLoading={isSigningOut}
            onClick={() => void (user.isAnonymous ? openSignIn(account.services) : signOut())}
          >
            {user.isAnonymous ? t('Sign in') : t('Sign out')}
          </Cell>
        )}
        {user && !user.isBlocked && !(user.isAnonymous && user.isDefaultUser) && (
          <Cell
            hasArrow
            disabled={isSigningOut}
            className={styles.secondary}
            data-testid="accountDeleteButton"
            onClick={() => void deleteAccount()}
          >
            {t('Delete account')}
          </Cell>
        )}
      </div>
    </>
  )
}

/**
 * Turns notifications on or off. Browsers ask for the permission only once, so the app first shows what the
 * notifications will be like. Only the browser's settings can revoke a denial.
 */
async function changeNotifications({ services: { push } }: AccountBloc): Promise<void> {
  const { permission, isEnabled } = push.state
  if (isEnabled) return push.disable()
  if (permission === 'default') return openNotificationPrompt({ push })
  if (permission === 'granted') return push.requestPushPermission()
  const t = getText()
  await openDialog((close) => (
    <Dialog
      title={t('Notifications')}
      text={t(
        permission === 'missing'
          ? 'Your phone shows them only for apps on the home screen. Sign in first, then tap Share and “Add to Home Screen”'
          : 'Allow notifications for this page in your browser’s settings',
      )}
    >
      <Cell isCentred onClick={() => close()}>
        {t('Close')}
      </Cell>
    </Dialog>
  ))
}

async function changeLanguage({ services: { settings } }: AccountBloc): Promise<void> {
  const code = await openActionMenu<LanguageCode>(
    (close) =>
      supportedLanguageCodes.map((code) => (
        <Cell key={code} isCentred lang={code} onClick={() => close(code)}>
          {languageNames[code]}
        </Cell>
      )),
    { label: getText()('Language') },
  )
  if (!code) return
  await settings.changeLocale(code)
  if (settings.state.localeStatus === 'error') showErrorToast()
}

function confirmSignOut(): Promise<boolean> {
  const t = getText()
  return openConfirmMenu({
    title: t('Sign out of your account?'),
    text: t('Everything you have saved stays in your account. Sign in again to get it back.'),
    confirmLabel: t('Sign out'),
    actionTestId: 'accountLogoutConfirmButton',
  })
}

function confirmDeletion(): Promise<boolean> {
  const t = getText()
  return openConfirmDialog({
    title: t('All your data will be deleted permanently. Are you sure?'),
    text: t(
      "Your photos of creations and likes, profile with your username and other saved items will be lost. It won't be possible to restore this data.",
    ),
    confirmLabel: t('Yes, delete my account'),
    cancelLabel: t('No, let’s keep it'),
    isDestructive: true,
    actionTestId: 'accountDeleteConfirmButton',
  })
}
