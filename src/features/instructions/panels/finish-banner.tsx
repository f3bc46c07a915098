import { Mascot } from '../../../design-system'
import { useText } from '../../../l10n'
import styles from './finish-banner.module.css'

/** Comes in above the bar on the last page. */
export function FinishBanner({ isShown }: { isShown: boolean }) {
  const t = useText()
  return (
    <output className={styles.banner} data-shown={isShown || undefined}>
      {isShown && (
        <div className={styles.call}>
          <Mascot size={36} habit="joy" />
          {t('What a build!')}
        </div>
      )}
    </output>
  )
}
