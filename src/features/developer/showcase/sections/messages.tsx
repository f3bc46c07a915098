import {
  AppImage,
  FrostedBox,
  Icon,
  MessageCard,
  PrimaryButton,
  showToast,
  Toast,
  Video,
} from '../../../../design-system'
import { useText } from '../../../../l10n'
import spread from '../../../scanner/how-to/media/spread.webm'
import type { Section } from '../section'
import styles from '../showcase.module.css'

export const messages: Section = {
  title: 'Messages and pictures',
  view: function Messages() {
    const t = useText()
    return (
      <div className={styles.stack}>
        <MessageCard
          picture={<Icon name="notification_box_ic" />}
          title={t('Sign in to save your account')}
          text={t('Your data is stored on this device. Sign in to keep access to your account later.')}
          action={t('Sign in')}
          onAction={() => {}}
          refusal={t('Not now')}
          onRefusal={() => {}}
        />
        <MessageCard
          title={t('Photos')}
          text={t(
            'The content of that photo violates our terms of publishing, so it was hidden from the public. Contact us if you think we made a mistake.',
          )}
          action={t('Open the terms of publishing')}
          onAction={() => {}}
        />
        <div className={styles.row}>
          <AppImage src="/pictures/ideas/van.webp" alt={t('Idea')} width={80} height={80} placeholder />
          <AppImage src="/pictures/nothing.webp" alt="" width={80} height={80} placeholder />
          <PrimaryButton size="s" tone="grey" onClick={() => showToast(t('Link copied'))}>
            {t('Copy link')}
          </PrimaryButton>
        </div>
        <Video
          sources={[spread]}
          label={t('Quick Play scanning tips')}
          className={styles.video}
          onExpand={() => {}}
        />
        <div className={styles.photo} style={{ backgroundImage: 'url(/pictures/ideas/van.webp)' }}>
          <FrostedBox className={styles.frosted}>{t('Scan')}</FrostedBox>
        </div>
        <div className={styles.toast}>
          <Toast isShown icon="link-s">
            {t('Link copied')}
          </Toast>
        </div>
      </div>
    )
  },
}
