import type { ScanSummary } from '../../../core/models/scan-summary'
import { AppImage, PickMark, Pressable } from '../../../design-system'
import { useText } from '../../../l10n'
import { PocketNumberLabel, PocketVerificationBar } from '../pocket-badge'
import styles from './pocket-thumbnail.module.css'

interface PocketThumbnailProps {
  pocket: ScanSummary
  /** Whether the pocket is picked; undefined unless the user is picking pockets. */
  isPicked?: boolean
  /** Without `onTap`, the thumbnail isn't a button. */
  onTap?: () => void
  testId?: string
}

/** A pocket drawn as a numbered zip bag with its photo, and below it how many of its bricks are reviewed. */
export function PocketThumbnail({ pocket, isPicked, onTap, testId }: PocketThumbnailProps) {
  const t = useText()
  const { scanNumber: number, scanName: name, totalParts: total, verifiedParts: reviewed } = pocket
  const isPicking = isPicked !== undefined
  const content = (
    <>
      <span className={styles.bag} data-picking={isPicking || undefined} data-picked={isPicked || undefined}>
        <AppImage src={pocket.previewUrl} alt="" fit="cover" className={styles.photo} />
        <span className={styles.number}>
          <PocketNumberLabel value={number} size="s" />
        </span>
        {isPicking && <PickMark isPicked={isPicked} className={styles.pickMark} />}
      </span>
      <span className={styles.reviewed}>
        <PocketVerificationBar done={reviewed} total={total} />
        {reviewed === total ? total : `${reviewed}/${total}`}
      </span>
    </>
  )
  if (!onTap) return <div className={styles.pocket}>{content}</div>
  return (
    <Pressable
      className={styles.pocket}
      aria-label={[
        `${t('pocketNumberLabel', { count: number })} ${name}`.trim(),
        t('reviewedOfTotal', { done: reviewed, total }),
      ].join(', ')}
      aria-pressed={isPicked}
      data-testid={testId}
      onClick={onTap}
    >
      {content}
    </Pressable>
  )
}
