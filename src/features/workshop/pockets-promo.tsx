import { useNavigator } from '../../core/navigation/navigator'
import { Appear, Pressable, PrimaryButton } from '../../design-system'
import { useText } from '../../l10n'
import { PocketBag } from '../pockets'
import garden from './pictures/pocket-garden.webp'
import styles from './pockets-promo.module.css'
import type { WorkshopPageProps } from './workshop-page'

/** Makes users curious about pockets. Shown until they have opened the introduction. */
export function PocketsPromo({ workshop }: Pick<WorkshopPageProps, 'workshop'>) {
  const t = useText()
  const navigator = useNavigator()
  const learn = () => {
    workshop.introTapped('pockets_promo')
    void navigator.push('/pomHowTo', {})
  }
  return (
    <Appear className={styles.promo}>
      <Pressable tabIndex={-1} aria-hidden className={styles.bag} onClick={learn}>
        <PocketBag photo={garden} number={1} size="m" tiltDegrees={-4} />
      </Pressable>
      <PrimaryButton size="m" icon="play" onClick={learn}>
        {t('Learn more')}
      </PrimaryButton>
      <p className={styles.text}>{t('Unlock the full power of your bricks,\nlearn how Pockets work')}</p>
    </Appear>
  )
}
