import { colorFromHex } from '../../core/models/color'
import { useNavigator } from '../../core/navigation/navigator'
import { route } from '../../core/navigation/route'
import { type AppConfig, sitePageUrl, webUrl } from '../../core/settings/app-config'
import { openSupportMail } from '../../core/settings/support-mail'
import { pickLocalizedText, type SurveyBanner } from '../../core/settings/survey-banner'
import { useStateOf } from '../../core/use-state-of'
import { Cell, HiddenTapArea, Icon, Portrait, Pressable, showErrorToast, TopBar } from '../../design-system'
import { useLanguage, useText } from '../../l10n'
import { openOutside } from '../../platform/open-outside'
import { openDeveloperMenu } from '../developer'
import { AccountBloc } from './account-bloc'
import styles from './settings-page.module.css'
import { openSignIn } from './sign-in-sheet'

export const settingsRoute = route('/settingsScreen', {
  open: (services) => {
    services.settings.markSurveyBannerSeen()
    return { account: new AccountBloc(services) }
  },
  page: SettingsPage,
})

function SettingsPage({ account }: { account: AccountBloc }) {
  const t = useText()
  const navigator = useNavigator()
  const { services } = account
  const survey = useStateOf(services.settings, ({ surveyBanner }) => surveyBanner)
  const hasSurvey = survey?.isActive ?? false
  const { chatUrl } = services.remoteConfig
  return (
    <div className={styles.page}>
      <TopBar onBack={() => navigator.pop()} />
      <div className={styles.list}>
        <h1 className={styles.title}>{t('Settings')}</h1>
        <HiddenTapArea
          requiredTaps={10}
          testId="developerTapArea"
          className={styles.developerTapArea}
          onUnlock={() => void openDeveloperMenu(services)}
        />
        <ProfileCell account={account} />
        <Cell
          hasArrow
          data-testid="settingsAccountButton"
          onClick={() => void navigator.push('/accountScreenScreen', {})}
        >
          {t('Account')}
        </Cell>
        <Cell hasArrow onClick={() => void navigator.push('/aboutAppScreen', {})}>
          {t('About the app')}
        </Cell>
        <Cell
          hasArrow
          onClick={async () => {
            if (!(await openSupportMail(services))) showErrorToast()
          }}
        >
          {t('Contact Stavlin')}
        </Cell>
        {chatUrl && (
          <Cell hasArrow onClick={() => openOutside(chatUrl)}>
            {t('Join our Discord')}
          </Cell>
        )}
      </div>
      {survey && hasSurvey && <SurveyCard survey={survey} config={services.config} />}
    </div>
  )
}

/** Shows the user and opens the page for editing the profile. Anonymous users have to sign in first. */
function ProfileCell({ account: { services } }: { account: AccountBloc }) {
  const t = useText()
  const navigator = useNavigator()
  const { user, status } = useStateOf(services.profile)
  // Reserves space while the user is loading.
  if (!user) return status === 'error' ? null : <div className={styles.user} />
  return (
    <Pressable
      className={styles.user}
      data-testid="settingsEditProfileCell"
      onClick={() =>
        void (user.isAnonymous ? openSignIn(services) : navigator.push('/profileEditScreen', {}))
      }
    >
      <Portrait user={user} size={72} />
      <span className={styles.userText}>
        <span className={styles.name}>@{user.username}</span>
        <span className={styles.edit}>
          {user.isAnonymous ? t('Sign in to edit profile') : t('Edit profile')}
        </span>
      </span>
      <Icon name="arrow-right-m" colour="var(--icon)" />
    </Pressable>
  )
}

/** Card that invites the user to the current survey. */
function SurveyCard({ survey, config }: { survey: SurveyBanner; config: AppConfig }) {
  const language = useLanguage()
  const { title, buttonText, timeToComplete, colorHex, imageUrl, surveyUrl } = survey
  const isOurs = surveyUrl === webUrl(config, 'survey')
  return (
    <div className={styles.surveyArea}>
      <Pressable
        className={styles.survey}
        style={{ background: colorFromHex(colorHex) }}
        data-testid="surveyBannerCard"
        onClick={() => openOutside(isOurs ? sitePageUrl(config, 'survey') : surveyUrl)}
      >
        <span className={styles.question}>{pickLocalizedText(title, language)}</span>
        <span className={styles.surveyFooter}>
          <span className={styles.button}>{pickLocalizedText(buttonText, language)}</span>
          {pickLocalizedText(timeToComplete, language)}
        </span>
        {imageUrl && <img src={imageUrl} alt="" className={styles.picture} />}
      </Pressable>
    </div>
  )
}
