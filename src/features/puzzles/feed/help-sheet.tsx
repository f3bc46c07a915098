import { Icon, IconButton, Pressable } from '../../../design-system'
import { useText } from '../../../l10n'
import pile from '../media/pile.webp'
import styles from './help-sheet.module.css'

interface HelpSheetProps {
  onClose: () => void
  /** Scans the demo photo. */
  onDemo: () => void
  /** Opens the videos about scanning. */
  onTutorial: () => void
}

/** Explains three ways to get more puzzles. */
export function HelpSheet({ onClose, onDemo, onTutorial }: HelpSheetProps) {
  const t = useText()
  return (
    <div className={styles.sheet}>
      <header className={styles.head}>
        <h2>{t('How to get more ideas and puzzles?')}</h2>
        <IconButton icon="close-m" label={t('Close')} className={styles.close} onClick={onClose} />
      </header>
      <h3 className={styles.title}>{t('1. Scan more than 500 bricks')}</h3>
      <p>
        {t(
          'The more the better! Consider laying some kind of cloth under the bricks you use — it\u00a0will make it easier to put them back together as\u00a0soon as you finish.',
        )}
      </p>
      <figure className={styles.demo}>
        <img src={pile} alt="" />
        <Pressable className={styles.scan} onClick={onDemo}>
          <Icon name="scan-s" />
          {t('Scan')}
        </Pressable>
        <figcaption className={styles.caption}>{t('What a decent pile of bricks looks like')}</figcaption>
      </figure>
      <h3 className={styles.title}>{t('2. Spread the bricks thinner')}</h3>
      <p>
        {t(
          'The magic won’t happen, if bricks are piled one under another. Check out our tips on\u00a0how to improve scan results.',
        )}
      </p>
      <Pressable className={styles.video} onClick={onTutorial}>
        <Icon name="play-s" />
        {t('How to scan bricks')}
      </Pressable>
      <h3 className={styles.title}>{t('3. Replace Duplo and Technic')}</h3>
      <p>
        {t('Duplo and Technic are less common series, so we don’t have ideas and puzzles for\u00a0them yet.')}
      </p>
    </div>
  )
}
