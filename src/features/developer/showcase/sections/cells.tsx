import { AppImage, Cell, IconButton, TopBar } from '../../../../design-system'
import { useText } from '../../../../l10n'
import type { Section } from '../section'
import styles from '../showcase.module.css'

export const cells: Section = {
  title: 'Bars and cells',
  ground: 'grey',
  view: function Cells() {
    const t = useText()
    return (
      <div className={styles.stack}>
        <div className={styles.card}>
          <TopBar title={t('Settings')} onBack={() => {}} />
          <Cell icon="like-m" value={t('On')} hasArrow>
            {t('Notifications')}
          </Cell>
          <Cell icon="planet-tab" value="English" hasArrow data-pressed="">
            {t('Language')}
          </Cell>
          <Cell icon="sign-in-m" isLoading>
            {t('Signing in')}
          </Cell>
          <Cell icon="download-m" disabled>
            {t('Export parts')}
          </Cell>
          <Cell icon={<AppImage src="/pictures/ideas/van.webp" alt="" width={24} height={24} />}>
            {t('To get more ideas try scanning more bricks or spread them to make more visible')}
          </Cell>
          <Cell icon="delete-m" tone="red">
            {t('Delete account')}
          </Cell>
        </div>
        <div className={styles.card}>
          <Cell isCentred>{t('Cancel')}</Cell>
          <Cell isCentred icon="download-m">
            {t('Save')}
          </Cell>
          <Cell isCentred tone="orange">
            {t('Try again')}
          </Cell>
        </div>
        <div className={styles.card}>
          <TopBar onBack={() => {}}>
            <IconButton icon="save-m-grey" label={t('Save')} />
            <IconButton icon="camera-m-maxi" label={t('Take photo')} />
            <IconButton icon="checkmark-m" label={t('Done')} />
          </TopBar>
          <TopBar title={t('Unlock the full power of your bricks. Learn how Pockets work')} onBack={() => {}}>
            <IconButton icon="share-m" label={t('Save')} />
          </TopBar>
        </div>
      </div>
    )
  },
}
