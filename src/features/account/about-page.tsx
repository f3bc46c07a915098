import { useNavigator } from '../../core/navigation/navigator'
import { route } from '../../core/navigation/route'
import type { AppConfig } from '../../core/settings/app-config'
import { sitePageAddress } from '../../core/settings/app-config'
import { instagram, store } from '../../core/settings/places'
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
    void navigator.push('/webViewScreen', { title: t(title), url: sitePageAddress(config, page) })
  const openPlace = (address: string) => () => void openOutside(address)
  const opinion = store ? 'Rate on Google Play' : 'How do you like Stavlin?'
  const enterCode = async () => {
    const isRight = await enterAccessCode()
    if (isRight === undefined) return
    navigator.pop()
    if (isRight) void navigator.push('/devConfigScreen', {})
  }

  return (
    <>
      <TopBar onBack={() => navigator.pop()} />
      <header className={styles.app}>
        <span className={styles.icon}>
          {/* The app's icon is the mascot itself, and it is awake. */}
          <Mascot size={72} habit="wink" />
        </span>
        <h1 className={styles.name}>Stavlin</h1>
        <p className={styles.version}>
          {t('Version %d').replace('%d', versionOf(config))}
          <HiddenTapArea
            taps={5}
            testId="accessCodeTapArea"
            className={styles.code}
            onReached={() => void enterCode()}
          />
        </p>
      </header>
      <div className={styles.list}>
        <Cell hasArrow onClick={store ? openPlace(store) : openPage(opinion, 'survey')}>
          {t(opinion)}
        </Cell>
        {instagram && (
          <Cell hasArrow onClick={openPlace(instagram)}>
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
        taps={5}
        testId="showcaseTapArea"
        className={styles.hidden}
        onReached={() => void navigator.push('/dev/showcase', {})}
      />
    </>
  )
}

function versionOf({ version, buildNumber }: AppConfig): string {
  return `${version} (${buildNumber})`
}
