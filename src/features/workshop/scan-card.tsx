import type { UserPartsInfo } from '../../core/models/user-parts-info'
import { useHourlyRender } from '../../core/use-hourly-render'
import { AppImage, Pressable, ScanFrame } from '../../design-system'
import { useText } from '../../l10n'
import { daysSince } from '../parts-source'
import styles from './scan-card.module.css'

interface ScanCardProps {
  data: UserPartsInfo
  onTap: () => void
}

/** Photo of the quick-play scan. A tap shows the bricks that were found in it. */
export function ScanCard({ data, onTap }: ScanCardProps) {
  const t = useText()
  useHourlyRender()
  const days = daysSince(data.scanDate)
  const count = t('bricksCount', { count: data.single.brickCount })
  return (
    <>
      <Pressable className={styles.scan} aria-label={count} onClick={onTap}>
        <ScanFrame>
          <AppImage
            src={data.single.items[0]?.imageUrl}
            alt=""
            fit="cover"
            placeholder
            className={styles.photo}
          />
          {data.isDemo && <span className={styles.demo}>{t('Demo photo')}</span>}
        </ScanFrame>
      </Pressable>
      <p className={styles.count}>
        {count}
        {days > 0 && <span className={styles.age}>{t('daysAgo', { count: days })}</span>}
      </p>
    </>
  )
}
