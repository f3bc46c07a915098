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
import { FirstRunFrame } from './first-run-frame'
import mp4 from './media/welcome.mp4'
import webm from './media/welcome.webm'
import poster from './media/welcome.webp'
import styles from './welcome-step.module.css'

const videoSources = [webm, mp4]
const videoDurationMs = 12_000

/** The mascot jumps onto the video and watches it. */
const mascotAnimation = {
  intro: ['jump_02_middle', 'jump_03_end', 'scan_01_start'],
  loop: ['scan_02_idle', 400, 'look_down', 1200],
} as const

interface WelcomeStepProps {
  firstRun: FirstRunBloc
  /** Whether the video may load. Until then, its first frame is shown. */
  hasVideo: boolean
  /** Called when a tester has tapped the top left corner ten times. */
  onDeveloperMenu: () => void
  /** Called when a tester has tapped the top right corner ten times. */
  onAccessCode: () => void
}

/** First step: a short video shows how to lay out bricks, scan them and build something. */
export function WelcomeStep({ firstRun, hasVideo, onDeveloperMenu, onAccessCode }: WelcomeStepProps) {
  const t = useText()
  const smallVideo = useRef<HTMLDivElement>(null)
  const [isFullScreen, setFullScreen] = useState(false)
  return (
    <>
      <FirstRunFrame
        step={1}
        title={t('Welcome to Stavlin — an\u00a0app that makes playing with bricks more fun!')}
        text={
          isIosHomeScreenApp() &&
          t('Signed in before? Do so again in your profile, and all your things are back')
        }
        mascot={mascotAnimation}
        button={
          <PrimaryButton wide onClick={() => firstRun.nextTapped()}>
            {t('Next')}
          </PrimaryButton>
        }
      >
        <div ref={smallVideo} className={styles.videoArea}>
          <Video
            sources={hasVideo ? videoSources : []}
            ratio={2 / 3}
            poster={poster}
            label={t('How to scan bricks')}
            className={styles.video}
            onExpand={() => setFullScreen(true)}
          />
        </div>
      </FirstRunFrame>
      <HiddenTapArea
        requiredTaps={10}
        testId="firstRunTools"
        className={styles.topLeft}
        onUnlock={onDeveloperMenu}
      />
      <HiddenTapArea
        requiredTaps={10}
        testId="firstRunToolsByCode"
        className={styles.topRight}
        onUnlock={onAccessCode}
      />
      {isFullScreen && <FullScreenVideo smallVideo={smallVideo} onClose={() => setFullScreen(false)} />}
    </>
  )
}

/** Shows the video in full screen, growing out of the small one. Closes when the video ends. */
function FullScreenVideo({
  smallVideo,
  onClose,
}: {
  smallVideo: RefObject<HTMLElement | null>
  onClose: () => void
}) {
  const t = useText()
  const dialog = useRef<HTMLDialogElement>(null)
  useBackHandler(true, onClose)
  useEffect(() => {
    const [large, small] = [dialog.current, smallVideo.current]
    if (!large || !small || prefersReducedMotion()) return
    const largeRect = large.getBoundingClientRect()
    const smallRect = small.getBoundingClientRect()
    const inset = [
      smallRect.top - largeRect.top,
      largeRect.right - smallRect.right,
      largeRect.bottom - smallRect.bottom,
      smallRect.left - largeRect.left,
    ]
    large.animate(
      [
        { clipPath: `inset(${inset.map((side) => `${side}px`).join(' ')} round 20px)` },
        { clipPath: 'inset(0)' },
      ],
      MotionToken.short,
    )
  }, [smallVideo])
  return (
    <dialog open ref={dialog} className={styles.fullScreen} aria-modal aria-label={t('How to scan bricks')}>
      <Video
        sources={videoSources}
        ratio={2 / 3}
        poster={poster}
        label={t('How to scan bricks')}
        className={styles.largeVideo}
        onEnd={onClose}
      />
      <div className={styles.bar}>
        <StepProgress current={0} count={1} durationMs={videoDurationMs} />
        <FrostedButton autoFocus icon="close-m" label={t('Close')} onClick={onClose} />
      </div>
    </dialog>
  )
}
