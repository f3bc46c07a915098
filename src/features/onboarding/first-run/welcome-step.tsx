import { type RefObject, useEffect, useRef, useState } from 'react'
import { useBackHandler } from '../../../core/navigation/use-back-handler'
import {
  FrostedButton,
  HiddenTapArea,
  MotionToken,
  prefersReducedMotion,
  PrimaryButton,
  StepProgress,
  Video,
} from '../../../design-system'
import { useText } from '../../../l10n'
import { isIosHomeScreenApp } from '../../../platform/device'
import type { FirstRunBloc } from './first-run-bloc'
import { FirstRunFrame } from './frame'
import mp4 from './media/welcome.mp4'
import webm from './media/welcome.webm'
import still from './media/welcome.webp'
import styles from './welcome.module.css'

const film = [webm, mp4]
const filmMs = 12_000

/** The mascot jumps onto the film and follows what happens on its table. */
const watching = {
  intro: ['jump_02_middle', 'jump_03_end', 'scan_01_start'],
  loop: ['scan_02_idle', 400, 'look_down', 1200],
} as const

interface WelcomeStepProps {
  firstRun: FirstRunBloc
  /** Until then there is its first picture. */
  hasFilm: boolean
  /** For testers, who know where to tap. */
  onTools: () => void
  onToolsByCode: () => void
}

/** Lay, scan, build: twelve seconds that need no words. */
export function WelcomeStep({ firstRun, hasFilm, onTools, onToolsByCode }: WelcomeStepProps) {
  const t = useText()
  const place = useRef<HTMLDivElement>(null)
  const [isLarge, setLarge] = useState(false)
  return (
    <>
      <FirstRunFrame
        step={1}
        title={t('Welcome to Stavlin — an\u00a0app that makes playing with bricks more fun!')}
        text={
          isIosHomeScreenApp() &&
          t('Signed in before? Do so again in your profile, and all your things are back')
        }
        mascot={watching}
        button={
          <PrimaryButton wide onClick={() => firstRun.nextTapped()}>
            {t('Next')}
          </PrimaryButton>
        }
      >
        <div ref={place} className={styles.place}>
          <Video
            sources={hasFilm ? film : []}
            ratio={2 / 3}
            poster={still}
            label={t('How to scan bricks')}
            className={styles.film}
            onExpand={() => setLarge(true)}
          />
        </div>
      </FirstRunFrame>
      <HiddenTapArea requiredTaps={10} testId="firstRunTools" className={styles.left} onUnlock={onTools} />
      <HiddenTapArea
        requiredTaps={10}
        testId="firstRunToolsByCode"
        className={styles.right}
        onUnlock={onToolsByCode}
      />
      {isLarge && <LargeFilm from={place} onClose={() => setLarge(false)} />}
    </>
  )
}

/** Grows out of the small one, and closes at its end. */
function LargeFilm({ from, onClose }: { from: RefObject<HTMLElement | null>; onClose: () => void }) {
  const t = useText()
  const view = useRef<HTMLDialogElement>(null)
  useBackHandler(true, onClose)
  useEffect(() => {
    const [large, small] = [view.current, from.current]
    if (!large || !small || prefersReducedMotion()) return
    const end = large.getBoundingClientRect()
    const start = small.getBoundingClientRect()
    const inset = [
      start.top - end.top,
      end.right - start.right,
      end.bottom - start.bottom,
      start.left - end.left,
    ]
    large.animate(
      [
        { clipPath: `inset(${inset.map((side) => `${side}px`).join(' ')} round 20px)` },
        { clipPath: 'inset(0)' },
      ],
      MotionToken.short,
    )
  }, [from])
  return (
    <dialog open ref={view} className={styles.large} aria-modal aria-label={t('How to scan bricks')}>
      <Video
        sources={film}
        ratio={2 / 3}
        poster={still}
        label={t('How to scan bricks')}
        className={styles.largeFilm}
        onEnd={onClose}
      />
      <div className={styles.bar}>
        <StepProgress current={0} count={1} durationMs={filmMs} />
        <FrostedButton autoFocus icon="close-m" label={t('Close')} onClick={onClose} />
      </div>
    </dialog>
  )
}
