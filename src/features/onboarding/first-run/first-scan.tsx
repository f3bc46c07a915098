import { openScanner } from '../../../core/navigation/open-scanner'
import type { PickServices } from '../../../core/services'
import { Appear, openOverlay } from '../../../design-system'
import { useText } from '../../../l10n'
import { PartsSourceButton } from '../../parts-source'
import { DemoCard } from '../../workshop'
import styles from './first-scan.module.css'

/**
 * Bricks around the scan button. `x` and `y`: distance from its centre in pixels; `size`: width in pixels;
 * `rotation`: in degrees.
 */
const scatteredBricks = [
  { brick: '3001/blue', x: -128, y: -96, size: 66, rotation: -18 },
  { brick: '3003/yellow', x: -40, y: -128, size: 46, rotation: 12 },
  { brick: '3022/orange', x: 52, y: -118, size: 50, rotation: 24 },
  { brick: '3039/green', x: 128, y: -78, size: 54, rotation: -8 },
  { brick: '3024/bright-pink', x: -92, y: -34, size: 30, rotation: 40 },
  { brick: '3004/dark-turquoise', x: -142, y: 8, size: 50, rotation: 16 },
  { brick: '3005/red', x: 104, y: -14, size: 38, rotation: -22 },
  { brick: '15068/yellow', x: 150, y: 24, size: 46, rotation: 10 },
  { brick: '3062b/lime', x: -96, y: 62, size: 32, rotation: -30 },
  { brick: '3022/medium-azure', x: -128, y: 108, size: 48, rotation: 8 },
  { brick: '6141/yellow', x: -44, y: 104, size: 30, rotation: 0 },
  { brick: '3001/red', x: 34, y: 122, size: 64, rotation: 14 },
  { brick: '3003/lime', x: 118, y: 92, size: 48, rotation: -14 },
  { brick: '6141/red', x: 86, y: -60, size: 26, rotation: 0 },
  { brick: '3022/lime', x: -84, y: -92, size: 36, rotation: 30 },
  { brick: '15068/green', x: -86, y: 18, size: 30, rotation: -40 },
  { brick: '3005/medium-azure', x: 84, y: 56, size: 30, rotation: 18 },
]

const brickPictureUrl = (brick: string) => `/pictures/parts/${brick}.webp`

export const brickPictureUrls = scatteredBricks.map(({ brick }) => brickPictureUrl(brick))

/**
 * Offers the first scan after the first run: darkens the workshop, and highlights what the user has chosen,
 * which is the scan button or the demo.
 */
export async function openFirstScan(
  { navigator, analytics }: PickServices<'navigator' | 'analytics'>,
  bricks: 'own' | 'demo',
): Promise<void> {
  const state = bricks === 'own' ? 'lets_scan_focused' : 'try_demo_focused'
  analytics.logAnalyticsEvent('onboarding_finished', { source: 'onboarding', state })
  navigator.prefetch('/scanner')
  const isWanted = await openOverlay<boolean>((close) => {
    const start = () => close(true)
    return bricks === 'own' ? <SpreadBricks onStart={start} /> : <TryDemo onStart={start} />
  })
  if (!isWanted) return
  if (bricks === 'own') {
    analytics.logAnalyticsEvent('quick_play_scan_tapped', { state })
    openScanner(navigator, { mode: 'single', source: 'onboarding' })
  } else {
    analytics.logAnalyticsEvent('try_demo_tapped', { source: state })
    openScanner(navigator, { mode: 'single', source: 'demo', isDemo: true })
  }
}

function SpreadBricks({ onStart }: { onStart: () => void }) {
  const t = useText()
  return (
    <dialog
      open
      className={styles.spreadBricks}
      aria-modal
      aria-label={t('Spread the bricks out')}
      tabIndex={-1}
    >
      <div className={styles.content}>
        <div className={styles.bricks}>
          {scatteredBricks.map(({ brick, x, y, size, rotation }, index) => (
            <Appear key={brick} delayMs={300 + index * 50} as="span" className={styles.brick}>
              <img
                src={brickPictureUrl(brick)}
                alt=""
                style={{
                  width: size,
                  translate: `calc(${x}px - 50%) calc(${y}px - 50%)`,
                  rotate: `${rotation}deg`,
                }}
              />
            </Appear>
          ))}
          <PartsSourceButton mode="single" size={120} label={t('Scan for a quick play')} onTap={onStart} />
        </div>
        <h2 className={styles.title}>{t('Spread the bricks out')}</h2>
        <p className={styles.hint}>{t('Place the bricks in a single layer so Stavlin can see them all')}</p>
      </div>
    </dialog>
  )
}

function TryDemo({ onStart }: { onStart: () => void }) {
  const t = useText()
  return (
    <dialog open className={styles.page} aria-modal aria-label={t('Demo photo')} tabIndex={-1}>
      <div className={styles.demoCard}>
        <DemoCard onTap={onStart} />
      </div>
    </dialog>
  )
}
