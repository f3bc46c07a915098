import { Icon, openSheet, PrimaryButton } from '../../../design-system'
import { type Text, getText, useText } from '../../../l10n'
import type { ScanQuality } from '../scan/scan-quality'
import styles from './scan-warning.module.css'

interface ScanWarningActions {
  onHowTo: () => void
  onRetake: () => void
}

/** Explains what is wrong with the photo and how to do better. */
export async function showScanWarning(quality: ScanQuality, actions: ScanWarningActions): Promise<void> {
  const wantsRetake = await openSheet<boolean>(
    (close) => <ScanWarningCard quality={quality} onHowTo={actions.onHowTo} onRetake={() => close(true)} />,
    { label: getText()('Low-quality scan'), background: 'ink' },
  )
  if (wantsRetake) actions.onRetake()
}

function ScanWarningCard({ quality, onHowTo, onRetake }: ScanWarningActions & { quality: ScanQuality }) {
  const t = useText()
  return (
    <div className={styles.card}>
      <header className={styles.header}>
        <h2 className="medium-27">{t('Low-quality scan')}</h2>
        <Icon name="badge-alert-L" size={40} />
      </header>
      <ul className={styles.issues}>
        {issuesOf(quality).map(([title, advice]) => (
          <li key={title}>
            <p className="medium-16">{t(title)}</p>
            <p className="regular-14">{t(advice)}</p>
          </li>
        ))}
      </ul>
      <PrimaryButton wide tone="ink" className={styles.tips} onClick={onHowTo}>
        {t('Open scanning tips')}
      </PrimaryButton>
      <PrimaryButton wide tone="white" icon="return-M-thin" onClick={onRetake}>
        {t('Retake photo')}
      </PrimaryButton>
    </div>
  )
}

function issuesOf({ isOverlapOk, isAngleOk, isPartsCountOk, hasTooFewParts }: ScanQuality): [Text, Text][] {
  const issues: [boolean, Text, Text][] = [
    [!isOverlapOk, 'Parts overlapping', 'Spread the bricks out so all features are visible'],
    [!isAngleOk, 'Camera angle isn’t optimal', 'Hold the camera directly above the parts'],
    [hasTooFewParts, 'Not enough parts detected', 'Most building ideas require more parts on hand'],
    [
      !isPartsCountOk && !hasTooFewParts,
      'Too many parts for a pocket',
      'It’s best to keep around 150 parts in each pocket',
    ],
  ]
  return issues.flatMap(([isPresent, title, advice]) => (isPresent ? [[title, advice]] : []))
}
