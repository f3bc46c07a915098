import type { PickServices } from '../../../core/services'
import { flagPreference } from '../../../core/storage/preferences'
import { Appear, AppImage, Mascot, openOverlay, Pressable, PrimaryButton } from '../../../design-system'
import { useLanguage, useText } from '../../../l10n'
import build from './build.webp'
import styles from './notification-prompt.module.css'

const shownPreference = flagPreference('notificationPromptShownKey')

/**
 * Shows examples of notifications before the browser asks for permission. Appears only once, when the
 * user opens the app again after the first run.
 */
export async function offerNotifications({
  push,
  preferences,
}: PickServices<'push' | 'preferences'>): Promise<void> {
  if (push.state.permission !== 'default' || preferences.get(shownPreference)) return
  preferences.set(shownPreference, true)
  await openNotificationPrompt({ push })
}

export async function openNotificationPrompt({ push }: PickServices<'push'>): Promise<void> {
  await openOverlay((close) => (
    <NotificationPrompt
      // Browsers ask for permission only directly after a tap, so nothing may be awaited before.
      onWanted={() => void push.requestPushPermission().then(() => close())}
      onClose={() => close()}
    />
  ))
}

function NotificationPrompt({ onWanted, onClose }: { onWanted: () => void; onClose: () => void }) {
  const t = useText()
  const title = t('Want to know who likes your build?')
  const relativeTime = new Intl.RelativeTimeFormat(useLanguage(), { numeric: 'auto', style: 'short' })
  const examples = [
    {
      avatar: '/pictures/people/otto_and_dad.webp',
      name: '@otto_and_dad',
      text: t('liked your photo'),
      picture: build,
      time: relativeTime.format(0, 'second'),
    },
    {
      avatar: '/pictures/people/mira-builds.webp',
      name: '@mira.builds',
      text: t('started following you'),
      time: relativeTime.format(-5, 'minute'),
    },
  ]
  return (
    <dialog
      open
      aria-modal
      aria-label={title}
      tabIndex={-1}
      className={styles.page}
      data-testid="notificationPrompt"
    >
      <header className={styles.header}>
        <span>Stavlin</span>
        <Pressable className={styles.skip} onClick={onClose}>
          {t('Not now')}
        </Pressable>
      </header>
      <Appear>
        <h1 className={styles.title}>{title}</h1>
      </Appear>
      <div className={styles.preview}>
        <img src={build} alt="" className={styles.photo} />
        <div className={styles.notifications}>
          {examples.map(({ avatar, name, text, picture, time }, index) => (
            <Appear key={name} delayMs={500 + index * 400} className={styles.notification}>
              <span className={styles.avatar}>
                <AppImage src={avatar} alt="" fit="cover" />
                <span className={styles.mascot}>
                  <Mascot size={20} />
                </span>
              </span>
              <span className={styles.texts}>
                <b>{name}</b>{' '}
                <span className={styles.activity}>
                  {text} <span className={styles.time}>· {time}</span>
                </span>
              </span>
              {picture && <AppImage src={picture} alt="" fit="cover" className={styles.thumbnail} />}
            </Appear>
          ))}
        </div>
      </div>
      <footer className={styles.footer}>
        <PrimaryButton wide onClick={onWanted}>
          {t('Yes, turn them on')}
        </PrimaryButton>
      </footer>
    </dialog>
  )
}
