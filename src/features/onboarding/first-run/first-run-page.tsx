import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { currentPage } from '../../../core/navigation/stacks'
import { useBackHandler } from '../../../core/navigation/use-back-handler'
import type { AppServices } from '../../../core/services'
import { useStateOf } from '../../../core/use-state-of'
import { MotionToken, prefersReducedMotion } from '../../../design-system'
import { setStatusBar } from '../../../platform/screen'
import { openDeveloperMenu, enterAccessCode } from '../../developer'
import { brickPictureUrls, openFirstScan } from './first-scan'
import { FirstRunBloc } from './first-run-bloc'
import styles from './first-run-page.module.css'
import { genres } from './genres'
import { GenresStep } from './genres-step'
import { BricksStep } from './bricks-step'
import friends from './pictures/friends.webp'
import { ModeStep } from './mode-step'
import { WelcomeStep } from './welcome-step'

/** Pictures that are needed after the first step, in this order. */
const preloadedPictures = [
  ...Object.values(genres).map(({ picture }) => picture),
  friends,
  ...brickPictureUrls,
]

interface FirstRunPageProps {
  services: AppServices
  /** Whether the user has opened the app with a link. The linked page is shown after the first run. */
  hasLink: boolean
  /**
   * False while the page is behind the splash screen. Pictures and the video load only afterwards, because
   * they would delay the texts.
   */
  isVisible: boolean
}

/** Covers the app until a new user has finished the first run, then slides out. */
export default function FirstRunPage({ services, hasLink, isVisible }: FirstRunPageProps) {
  const { navigator } = services
  const [firstRun] = useState(() => new FirstRunBloc(services))
  const { step, asksForMode, isDone } = useStateOf(firstRun)
  const page = useRef<HTMLDivElement>(null)
  const chosenBricks = useRef<'own' | 'demo'>(undefined)

  useEffect(() => setStatusBar('#fff'), [])
  // Preloads the pictures of the later steps while the user watches the video.
  useEffect(() => {
    if (isVisible) for (const picture of preloadedPictures) new Image().src = picture
  }, [isVisible])
  useBackHandler(step > 1 && !isDone && step, () => firstRun.backTapped(), step - 1)
  const finish = useEffectEvent(() => {
    // Instructions for scanning would confuse users who have followed a link or are on another page.
    const canOfferScan = !hasLink && currentPage(navigator.state).descriptor.name === '/workshop'
    firstRun.pageClosed()
    if (chosenBricks.current && canOfferScan) void openFirstScan(services, chosenBricks.current)
  })
  useEffect(() => {
    if (!isDone) return
    if (prefersReducedMotion() || !page.current) return finish()
    const slideOut = page.current.animate(
      { translate: '0 100%' },
      { ...MotionToken.medium, fill: 'forwards' },
    )
    const handleSlidOut = () => finish()
    slideOut.addEventListener('finish', handleSlidOut)
    return () => slideOut.removeEventListener('finish', handleSlidOut)
  }, [isDone])

  const openDeveloperPage = async () => {
    if (await enterAccessCode()) void navigator.push('/devConfigScreen', {})
  }

  return (
    <div ref={page} className={styles.firstRun} data-testid="firstRun" inert={isDone}>
      <div key={step} className={styles.step}>
        {step === 1 && (
          <WelcomeStep
            firstRun={firstRun}
            hasVideo={isVisible}
            onDeveloperMenu={() => void openDeveloperMenu(services)}
            onAccessCode={() => void openDeveloperPage()}
          />
        )}
        {step === 2 && (asksForMode ? <ModeStep firstRun={firstRun} /> : <GenresStep firstRun={firstRun} />)}
        {step === 3 && (
          <BricksStep
            onBack={() => firstRun.backTapped()}
            onChosen={(chosen) => {
              chosenBricks.current = chosen
              firstRun.bricksChosen(chosen)
            }}
          />
        )}
      </div>
    </div>
  )
}
