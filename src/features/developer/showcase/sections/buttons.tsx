import { useState } from 'react'
import {
  FollowButton,
  FrostedButton,
  IconButton,
  PrimaryButton,
  ProviderButton,
  RoundIconButton,
  ShutterButton,
  TextButton,
} from '../../../../design-system'
import { useText } from '../../../../l10n'
import type { Section } from '../section'
import styles from '../showcase.module.css'

export const buttons: Section = {
  title: 'Buttons',
  view: function Buttons() {
    const t = useText()
    const [isFollowing, setIsFollowing] = useState(false)
    const follow = { isFollowing, onToggle: () => setIsFollowing(!isFollowing), userName: 'mira.builds' }
    return (
      <div className={styles.stack}>
        <PrimaryButton wide icon="play">
          {t('Start building')}
        </PrimaryButton>
        <PrimaryButton wide tone="ink">
          {t('Open scanning tips')}
        </PrimaryButton>
        <PrimaryButton wide tone="pale" icon="return-m">
          {t('Retake photo')}
        </PrimaryButton>
        <PrimaryButton wide icon="bulb-m-slim">
          {t('To get more ideas try scanning more bricks or spread them to make more visible')}
        </PrimaryButton>
        <div className={styles.equalColumns}>
          <PrimaryButton size="m">{t('Get started')}</PrimaryButton>
          <PrimaryButton size="m" tone="grey">
            {t('Later')}
          </PrimaryButton>
        </div>
        <div className={styles.equalColumns}>
          <PrimaryButton size="m" data-pressed="">
            Pressed
          </PrimaryButton>
          <PrimaryButton size="m" isLoading>
            {t('Save')}
          </PrimaryButton>
          <PrimaryButton size="m" disabled>
            Disabled
          </PrimaryButton>
        </div>
        <div className={styles.row}>
          <PrimaryButton size="s" icon="multiscan-data-source">
            {t('Craft pocket')}
          </PrimaryButton>
          <PrimaryButton size="s" tone="grey">
            {t('Show')}
          </PrimaryButton>
          <PrimaryButton size="s" tone="pink">
            {t('Post')}
          </PrimaryButton>
        </div>
        <div className={styles.row}>
          <ShutterButton label={t('Take photo')} />
          <ShutterButton label={t('Take photo')} data-pressed="" />
          <ShutterButton label={t('Take photo')} disabled />
        </div>
        <div className={styles.row}>
          <RoundIconButton icon="checkmark-maxi-m" label={t('Done')} tone="orange" />
          <RoundIconButton icon="return-l" label={t('Back')} />
          <RoundIconButton icon="return-l" label={t('Back')} data-pressed="" />
          <RoundIconButton icon="return-m" label={t('Retake photo')} size="m" tone="ink" />
          <span className={styles.photo}>
            <FrostedButton icon="close-m" label={t('Close')} />
          </span>
        </div>
        <ProviderButton icon="social-google" colour="#ff531d">
          {t('Sign in with Google')}
        </ProviderButton>
        <div className={styles.row}>
          <FollowButton {...follow} />
          <FollowButton {...follow} isFollowing={!isFollowing} />
          <FollowButton {...follow} isOutlined />
        </div>
        <div className={styles.row}>
          <TextButton>{t('Not now')}</TextButton>
          <TextButton data-pressed="">Pressed</TextButton>
          <TextButton disabled>Disabled</TextButton>
          <IconButton icon="option-m" label={t('Settings')} />
        </div>
      </div>
    )
  },
}
