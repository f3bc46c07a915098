import { useEffect } from 'react'
import { useNavigator } from '../../core/navigation/navigator'
import { useStateOf } from '../../core/use-state-of'
import { Appear, PrimaryButton, TextButton } from '../../design-system'
import { useText } from '../../l10n'
import { hasParts, PartsSourceButton } from '../parts-source'
import { openScanner, showHowToScanSheet } from '../scanner'
import { DemoCard } from './demo-card'
import { IdeasTip } from './ideas-tip'
import styles from './quick-play.module.css'
import { ScanCard } from './scan-card'
import type { WorkshopPageProps } from './workshop-page'

/** Fewer bricks make next to nothing. */
const enoughBricks = 10

/** One scan, one build: the last scan, or the way to the first. */
export function QuickPlay({ workshop, userParts }: WorkshopPageProps) {
  const t = useText()
  const navigator = useNavigator()
  const data = useStateOf(userParts, (state) => state.data)

  useEffect(() => {
    // Ready before it is asked for, but not ahead of the first screen.
    const timer = setTimeout(() => navigator.prefetch('/scanner'), 500)
    return () => clearTimeout(timer)
  }, [navigator])

  const scan = () => {
    workshop.scanTapped()
    openScanner(navigator, { mode: 'single', source: 'quick_play_workshop' })
  }
  const scanDemo = () => {
    workshop.demoTapped()
    openScanner(navigator, { mode: 'single', source: 'demo', isDemo: true })
  }
  const showIdeas = () => {
    workshop.ideasTapped()
    navigator.selectTab('ideas')
  }

  if (!hasParts(data, 'single'))
    return (
      <>
        <Appear className={styles.middle}>
          <PartsSourceButton mode="single" size={120} label={t('Scan for a quick play')} onTap={scan} />
          <h2 className={styles.call}>{t('Scan for a quick play')}</h2>
          <p className={styles.text}>{t('Match ideas with the\u00a0bricks you have')}</p>
          <TextButton className={styles.howTo} onClick={() => void showHowToScanSheet('light')}>
            {t('How to scan bricks')}
          </TextButton>
        </Appear>
        <Appear after={150}>
          <DemoCard onTap={scanDemo} />
        </Appear>
      </>
    )

  return (
    <>
      <Appear className={styles.middle}>
        <ScanCard data={data} />
        <PrimaryButton size="s" icon="single-data-source" onClick={scan}>
          {t('Start over')}
        </PrimaryButton>
      </Appear>
      {data.single.brickCount >= enoughBricks && (
        <Appear after={150}>
          <IdeasTip scanDate={data.scanDate} onTap={showIdeas} />
        </Appear>
      )}
    </>
  )
}
