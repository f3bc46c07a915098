import { useNavigator } from '../../../../../core/navigation/navigator'
import { Cell, openWebSheet } from '../../../../../design-system'
import { useText } from '../../../../../l10n'
import type { Section } from '../../section'
import styles from '../../showcase.module.css'

export const webPages: Section = {
  title: 'In app view',
  view: function WebPages() {
    const t = useText()
    const navigator = useNavigator()
    const pages = {
      'settings/rate': { title: t('Rate on Google Play'), url: '/about' },
      'settings/userAgreement': { title: t('License agreement'), url: '/eula' },
      'me/submitIdea': { title: 'Submit ideas', url: '/submit?hideHeaderAndFooter=true' },
      privacyPolicy: { title: t('Privacy Policy'), url: '/privacy-policy' },
      termsPublishing: { title: t('Open the terms of publishing'), url: '/community-guidelines' },
      Agreement: { title: t('License agreement'), url: '/eula' },
    }
    return (
      <div className={styles.separated}>
        {Object.entries(pages).map(([name, page]) => (
          <Cell key={name} onClick={() => void navigator.push('/webViewScreen', page)}>
            {name}
          </Cell>
        ))}
        <Cell onClick={() => void openWebSheet(pages['me/submitIdea'])}>me/submitIdea, in a sheet</Cell>
      </div>
    )
  },
}
