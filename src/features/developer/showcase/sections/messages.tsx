import { AppImage, FrostedBox, PrimaryButton, showToast, Toast, Video } from '../../../../design-system'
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
        <div className={styles.row}>
          <AppImage src="/pictures/ideas/van.webp" alt={t('Idea')} width={80} height={80} placeholder />
          <AppImage src="/pictures/nothing.webp" alt="" width={80} height={80} placeholder />
          <PrimaryButton size="s" tone="grey" onClick={() => showToast(t('Link copied'))}>
            {t('Copy link')}
          </PrimaryButton>
        </div>
        <Video
          sources={[spread]}
          ratio={5 / 6}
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
