import { Mascot, PrimaryButton } from '../../../design-system'
import { useText } from '../../../l10n'
import styles from './leaderboard-promo.module.css'

/** Stands in the ribbon's place until the user has turned to it, or away from it. */
export function LeaderboardPromo({ onOpen, onLater }: { onOpen: () => void; onLater: () => void }) {
  const t = useText()
  return (
    <section className={styles.promo}>
      <div className={styles.call}>
        <p className={styles.words}>{t('SCAN BRICKS TO START YOUR COLLECTION AND JOIN THE LEADERBOARD')}</p>
        <Mascot size={52} habit="blink" />
      </div>
      <div className={styles.actions}>
        <PrimaryButton size="m" tone="white" className={styles.action} onClick={onOpen}>
          {t('Leaderboard')}
        </PrimaryButton>
        <PrimaryButton size="m" tone="ink" className={styles.action} onClick={onLater}>
          {t('Later')}
        </PrimaryButton>
      </div>
    </section>
  )
}
