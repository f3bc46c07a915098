import { useEffect } from 'react'
import { useNavigator } from '../../core/navigation/navigator'
import { openScanner } from '../../core/navigation/open-scanner'
import { useStateOf } from '../../core/use-state-of'
import { Appear, PrimaryButton, TextButton } from '../../design-system'
import { useText } from '../../l10n'
import { hasParts } from '../parts-source'
import { showHowToScanSheet } from '../scanner'
import { EmptyModePage } from './empty-mode-page'
import { DemoCard } from './motivator-card'
import styles from './quick-play.module.css'
import { ScanCard } from './scan-card'
import type { WorkshopPageProps } from './workshop-page'

/** Page for building from a single scan. Shows the last scan, or a button to make the first one. */
export function QuickPlay({ workshop, userParts }: WorkshopPageProps) {
  const t = useText()
  const navigator = useNavigator()
  const data = useStateOf(userParts, (state) => state.data)

  useEffect(() => {
    // Preloads the code of the scanner, but only after the first screen has loaded.
    const timer = setTimeout(() => navigator.prefetch('/scanner'), 500)
    return () => clearTimeout(timer)
  }, [navigator])

  const scan = () => {
    workshop.scanTapped('single')
    openScanner(navigator, { mode: 'single', source: 'quick_play_workshop' })
  }
  const scanDemo = () => {
    workshop.demoTapped()
    openScanner(navigator, { mode: 'single', source: 'demo', isDemo: true })
  }

  if (!hasParts(data, 'single'))
    return (
      <EmptyModePage
        mode="single"
        title="Scan for a quick play"
        text={'Match ideas with the\u00a0bricks you have'}
        onTap={scan}
        card={<DemoCard onTap={scanDemo} />}
      >
        <TextButton className={styles.howTo} onClick={() => void showHowToScanSheet('light')}>
          {t('How to scan bricks')}
        </TextButton>
      </EmptyModePage>
    )

  return (
    <Appear className={styles.middle}>
      <ScanCard data={data} onTap={() => void navigator.push('/scan', {})} />
      <PrimaryButton size="s" icon="single-data-source" onClick={scan}>
        {t('Start over')}
      </PrimaryButton>
    </Appear>
  )
}
