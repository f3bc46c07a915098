import type { UserPartsInfo } from '../../core/models/user-parts-info'
import { AppImage, ScanFrame } from '../../design-system'
import { useText } from '../../l10n'
import { daysSince } from '../parts-source'
import styles from './scan-card.module.css'

/** The last quick scan, as cut out of its photo. */
export function ScanCard({ data }: { data: UserPartsInfo }) {
  const t = useText()
  const days = daysSince(data.scanDate)
  return (
    <>
      <ScanFrame className={styles.frame}>
        <AppImage
          src={data.single.items[0]?.imageUrl}
          alt=""
          fit="cover"
          placeholder
          className={styles.photo}
        />
        {data.isDemo && <span className={styles.demo}>{t('Demo photo')}</span>}
      </ScanFrame>
      <p className={styles.count}>
        {t('bricksCount', { count: data.single.brickCount })}
        {days > 0 && <span className={styles.age}>{t('daysAgo', { count: days })}</span>}
      </p>
    </>
  )
}
