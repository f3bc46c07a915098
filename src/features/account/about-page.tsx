import { useNavigator } from '../../core/navigation/navigator'
import { route } from '../../core/navigation/route'
import type { AppConfig } from '../../core/settings/app-config'
import { sitePageUrl } from '../../core/settings/app-config'
import { instagramUrl, storeUrl } from '../../core/settings/external-urls'
import { Cell, HiddenTapArea, Mascot, TopBar } from '../../design-system'
import { type Text, useText } from '../../l10n'
import { openOutside } from '../../platform/open-outside'
import { enterAccessCode } from '../developer'
import styles from './about-page.module.css'
import { AccountBloc } from './account-bloc'

export const aboutRoute = route('/aboutAppScreen', {
  open: (services) => ({ account: new AccountBloc(services) }),
  page: AboutPage,
})

function AboutPage({ account }: { account: AccountBloc }) {
  const t = useText()
  const navigator = useNavigator()
  const { config } = account.services
  const openPage = (title: Text, page: string) => () =>
    void navigator.push('/webViewScreen', { title: t(title), url: sitePageUrl(config, page) })
  const openExternal = (url: string) => () => void openOutside(url)
  const feedbackTitle = storeUrl ? 'Rate on Google Play' : 'How do you like Stavlin?'
  const enterCode = async () => {
    const isValid = await enterAccessCode()
    if (isValid === undefined) return
    navigator.pop()
    if (isValid) void navigator.push('/devConfigScreen', {})
  }

  return (
    <>
      <TopBar onBack={() => navigator.pop()} />
      <header className={styles.header}>
        <span className={styles.icon}>
          {/* The mascot is also the app's icon. */}
          <Mascot size={72} idleClip="wink" />
        </span>
        <h1 className={styles.name}>Stavlin</h1>
        <p className={styles.version}>
          {t('Version %d').replace('%d', versionOf(config))}
          <HiddenTapArea
            requiredTaps={5}
            testId="accessCodeTapArea"
            className={styles.codeTapArea}
            onUnlock={() => void enterCode()}
          />
        </p>
      </header>
      <div className={styles.list}>
        <Cell hasArrow onClick={storeUrl ? openExternal(storeUrl) : openPage(feedbackTitle, 'survey')}>
          {t(feedbackTitle)}
        </Cell>
        {instagramUrl && (
          <Cell hasArrow onClick={openExternal(instagramUrl)}>
            {t('Stavlin on Instagram')}
          </Cell>
        )}
        <Cell hasArrow onClick={openPage('License agreement', 'eula')}>
          {t('License agreement')}
        </Cell>
        <Cell hasArrow onClick={openPage('Privacy Policy', 'privacy-policy')}>
          {t('Privacy Policy')}
        </Cell>
      </div>
      <p className={styles.note}>
        {t(
          'Stavlin was created by fans and is not an official LEGO® product. The LEGO Group of companies does not sponsor or support Stavlin.',
        )}
      </p>
      <HiddenTapArea
        requiredTaps={5}
        testId="showcaseTapArea"
        className={styles.showcaseTapArea}
        onUnlock={() => void navigator.push('/dev/showcase', {})}
      />
    </>
  )
}

function versionOf({ version, buildNumber }: AppConfig): string {
  return `${version} (${buildNumber})`
}
