import { type RefObject, useEffect, useRef, useState } from 'react'
import { useNavigator } from '../../../core/navigation/navigator'
import { openScanner } from '../../../core/navigation/open-scanner'
import {
  type MascotStep,
  FloatingFooter,
  Mascot,
  prefersReducedMotion,
  PrimaryButton,
  TextButton,
} from '../../../design-system'
import { type Text, useText } from '../../../l10n'
import { setStatusBar } from '../../../platform/screen'
import { PocketBag } from '../pocket-bag'
import videoMp4 from './media/multiscan-animation.mp4'
import videoWebm from './media/multiscan-animation.webm'
import pocketPhoto from './media/yellows.webp'
import styles from './pockets-intro-page.module.css'

interface Step {
  readonly text: Text
  /** Position at which the video pauses until the user taps "Next". */
  readonly endSeconds: number
  readonly mascot?: MascotStep
}

/** Steps after the title page. Each plays a section of the video. */
const steps: readonly Step[] = [
  {
    text: 'Quick Play is fun for building tiny things fast. But what if you want to build big?',
    endSeconds: 2,
  },
  {
    text: 'With Pockets, you can scan every part you have and use them all together!',
    endSeconds: 4,
    mascot: { intro: ['look_up'] },
  },
  {
    text: 'You take a handful of bricks, snap a photo, bag them by number, and move on.',
    endSeconds: 7,
    mascot: { intro: ['wink'] },
  },
  {
    text: 'Stavlin remembers all the info on the parts you have, as well as their pocket number.',
    endSeconds: 8.5,
  },
  {
    text: 'Easily find any part you want or match building ideas to the exact parts you have!',
    endSeconds: 11,
    mascot: { intro: ['look_up'] },
  },
  { text: 'Craft your first pocket', endSeconds: 12.5, mascot: { intro: ['joy'] } },
]

/** Explains pockets: a title page, then a video in six sections, each with a sentence. */
export function PocketsIntroPage() {
  const t = useText()
  const navigator = useNavigator()
  const [stepNumber, setStepNumber] = useState(0)
  const step = steps[stepNumber - 1]
  const isLast = stepNumber === steps.length
  const video = useVideoSection(step?.endSeconds)
  useEffect(() => setStatusBar(step ? '#ffffff' : '#292726'), [step])
  useEffect(() => navigator.prefetch('/scanner'), [navigator])

  const handleNext = () => {
    if (isLast) openScanner(navigator, { mode: 'multiscan', source: 'pockets_workshop' }, 'instead')
    else setStepNumber(stepNumber + 1)
  }

  return (
    <div className={step ? styles.page : `${styles.page} ${styles.dark}`}>
      <header className={styles.header}>
        <span className="label-bold-14">
          {stepNumber + 1}/{steps.length + 1}
        </span>
        <TextButton className={styles.skip} onClick={() => navigator.pop()}>
          {t('Skip')}
        </TextButton>
      </header>
      {/* On the title page, the video is hidden but already loading. */}
      <div className={styles.videoStep} hidden={!step}>
        <video ref={video} muted playsInline preload="auto" aria-hidden>
          <source src={videoWebm} type="video/webm" />
          <source src={videoMp4} type="video/mp4" />
        </video>
        {step && <StepText step={step} />}
      </div>
      {!step && (
        <div className={styles.introduction}>
          <PocketBag photo={pocketPhoto} number={1} size="l" tiltDegrees={-4} className={styles.bag} />
          <p className={styles.label}>{t('Introducing')}</p>
          <h1 className="serif-48">{t('Stavlin Pockets')}</h1>
          <p className={styles.description}>
            {t('Unlock the full power of your bricks. Learn how Pockets work')}
          </p>
        </div>
      )}
      <FloatingFooter background="transparent">
        <PrimaryButton key={stepNumber} name="next" onClick={handleNext}>
          {t(isLast ? "Let's start!" : step ? 'Next' : 'Learn more')}
        </PrimaryButton>
      </FloatingFooter>
    </div>
  )
}

function StepText({ step: { text, mascot } }: { step: Step }) {
  const t = useText()
  return (
    <div className={styles.stepText} aria-live="polite">
      <Mascot size={52} animation={mascot} />
      <p key={text} className={styles.sentence}>
        {t(text)}
      </p>
    </div>
  )
}

/** Plays the video from its current position to `endSeconds`, and pauses it there. */
function useVideoSection(endSeconds: number | undefined): RefObject<HTMLVideoElement | null> {
  const videoRef = useRef<HTMLVideoElement>(null)
  useEffect(() => {
    const video = videoRef.current
    if (!video || endSeconds === undefined) return
    if (prefersReducedMotion()) {
      video.currentTime = endSeconds
      return
    }
    // If the browser refuses to play the video, its frame at `endSeconds` is shown instead.
    video.play().catch(() => (video.currentTime = endSeconds))
    let frame = 0
    const pauseAtEnd = () => {
      if (video.currentTime >= endSeconds) video.pause()
      else frame = requestAnimationFrame(pauseAtEnd)
    }
    pauseAtEnd()
    return () => cancelAnimationFrame(frame)
  }, [endSeconds])
  return videoRef
}
