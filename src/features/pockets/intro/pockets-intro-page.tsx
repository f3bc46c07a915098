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
import filmMp4 from './media/multiscan-animation.mp4'
import filmWebm from './media/multiscan-animation.webm'
import yellows from './media/yellows.webp'
import styles from './pockets-intro-page.module.css'

interface Step {
  readonly text: Text
  /** In seconds: where the film waits for the next step. */
  readonly until: number
  readonly mascot?: MascotStep
}

/** After the bag of the first step. */
const steps: readonly Step[] = [
  { text: 'Quick Play is fun for building tiny things fast. But what if you want to build big?', until: 2 },
  {
    text: 'With Pockets, you can scan every part you have and use them all together!',
    until: 4,
    mascot: { intro: ['look_up'] },
  },
  {
    text: 'You take a handful of bricks, snap a photo, bag them by number, and move on.',
    until: 7,
    mascot: { intro: ['wink'] },
  },
  {
    text: 'Stavlin remembers all the info on the parts you have, as well as their pocket number.',
    until: 8.5,
  },
  {
    text: 'Easily find any part you want or match building ideas to the exact parts you have!',
    until: 11,
    mascot: { intro: ['look_up'] },
  },
  { text: 'Craft your first pocket', until: 12.5, mascot: { intro: ['joy'] } },
]

/** What pockets are for: a bag, then six stretches of one film, each with a sentence. */
export function PocketsIntroPage() {
  const t = useText()
  const navigator = useNavigator()
  const [number, setNumber] = useState(0)
  const step = steps[number - 1]
  const isLast = number === steps.length
  const film = useFilm(step?.until)
  useEffect(() => setStatusBar(step ? '#ffffff' : '#292726'), [step])
  useEffect(() => navigator.prefetch('/scanner'), [navigator])

  const goOn = () => {
    if (isLast) openScanner(navigator, { mode: 'multiscan', source: 'pockets_workshop' }, 'instead')
    else setNumber(number + 1)
  }

  return (
    <div className={step ? styles.page : `${styles.page} ${styles.dark}`}>
      <header className={styles.top}>
        <span className="label-bold-14">
          {number + 1}/{steps.length + 1}
        </span>
        <TextButton className={styles.skip} onClick={() => navigator.pop()}>
          {t('Skip')}
        </TextButton>
      </header>
      {/* The film loads while the bag is looked at. */}
      <div className={styles.film} hidden={!step}>
        <video ref={film} muted playsInline preload="auto" aria-hidden>
          <source src={filmWebm} type="video/webm" />
          <source src={filmMp4} type="video/mp4" />
        </video>
        {step && <Words step={step} />}
      </div>
      {!step && (
        <div className={styles.middle}>
          <PocketBag photo={yellows} number={1} size="l" tiltDegrees={-4} className={styles.bag} />
          <p className={styles.new}>{t('Introducing')}</p>
          <h1 className="serif-48">{t('Stavlin Pockets')}</h1>
          <p className={styles.text}>{t('Unlock the full power of your bricks. Learn how Pockets work')}</p>
        </div>
      )}
      <FloatingFooter background="transparent">
        <PrimaryButton onClick={goOn}>
          {t(isLast ? "Let's start!" : step ? 'Next' : 'Learn more')}
        </PrimaryButton>
      </FloatingFooter>
    </div>
  )
}

function Words({ step: { text, mascot } }: { step: Step }) {
  const t = useText()
  return (
    <div className={styles.words} aria-live="polite">
      <Mascot size={52} animation={mascot} />
      <p key={text} className={styles.sentence}>
        {t(text)}
      </p>
    </div>
  )
}

/** Plays the film on from where it is, and holds it at `until`. */
function useFilm(until: number | undefined): RefObject<HTMLVideoElement | null> {
  const film = useRef<HTMLVideoElement>(null)
  useEffect(() => {
    const video = film.current
    if (!video || until === undefined) return
    if (prefersReducedMotion()) {
      video.currentTime = until
      return
    }
    // Should it not be allowed to run, its picture stands for the whole.
    video.play().catch(() => (video.currentTime = until))
    let frame = 0
    const watch = () => {
      if (video.currentTime >= until) video.pause()
      else frame = requestAnimationFrame(watch)
    }
    watch()
    return () => cancelAnimationFrame(frame)
  }, [until])
  return film
}
