import { useNavigator } from '../../../../core/navigation/navigator'
import { Cell } from '../../../../design-system'
import { useText } from '../../../../l10n'
import { type HapticKind, soundFeedback } from '../../../../platform/sound-feedback'
import type { Section } from '../section'
import styles from '../showcase.module.css'

const haptics: HapticKind[] = ['heavyImpact', 'lightImpact', 'mediumImpact', 'selectionClick', 'vibrate']

export const device: Section = {
  title: 'Haptics and web pages',
  view: function Device() {
    const t = useText()
    const navigator = useNavigator()
    const pages = [
      { title: t('License Agreement'), url: '/eula' },
      { title: t('Privacy Policy'), url: '/privacy-policy' },
      { title: t('Open the terms of publishing'), url: '/community-guidelines' },
      { title: t('Submit an idea'), url: '/submit' },
    ]
    return (
      <div className={styles.list}>
        {haptics.map((kind) => (
          <Cell key={kind} onClick={() => soundFeedback.playHapticFeedback(kind)}>
            {kind}
          </Cell>
        ))}
        {pages.map((page) => (
          <Cell key={page.url} hasArrow onClick={() => void navigator.push('/webViewScreen', page)}>
            {page.title}
          </Cell>
        ))}
      </div>
    )
  },
}
