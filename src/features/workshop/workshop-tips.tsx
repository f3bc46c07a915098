import { useEffect, useRef, useState } from 'react'
import { type ScanMode, scanModes } from '../../core/models/scan-mode'
import { useNavigator } from '../../core/navigation/navigator'
import { useStateOf } from '../../core/use-state-of'
import { Appear, type MascotStep, Mascot, MascotAnimator } from '../../design-system'
import { type Text, useText } from '../../l10n'
import { ReviewedPercentage } from '../pockets'
import { TipCard } from './tip-card'
import { nextMode, tipFor } from './tips'
import type { WorkshopPageProps } from './workshop-page'
import styles from './workshop-tips.module.css'

interface TipProps extends WorkshopPageProps {
  mode: ScanMode
}

/**
 * Text above the user's bricks. It suggests adding sets or creating pockets. Above the pockets, it shows the
 * percentage of bricks that the user has reviewed instead.
 */
export function WorkshopSourceHint({ userParts, mode }: TipProps) {
  const t = useText()
  const data = useStateOf(userParts, (state) => state.data)
  if (mode === 'multiscan') {
    const { brickCount } = data.multiscan
    if (brickCount === 0) return null
    return (
      <ReviewedPercentage done={data.verifiedBrickCount} total={brickCount} className={styles.reviewed} />
    )
  }
  const next = nextMode(mode, data)
  if (!next) return null
  const [callToAction, text]: [Text, Text] =
    next === 'collection'
      ? ['Add your sets', ' and reveal their potential!']
      : ['Craft pockets ', 'and unlock complex builds!']
  return (
    <Appear delayMs={150} className={styles.hint}>
      <TipCard
        text={
          <>
            <em>{t(callToAction)}</em>
            {t(text)}
          </>
        }
        pointsAt={{ modeIndex: scanModes.indexOf(next) }}
        onTap={() => userParts.workshopModeChanged(next)}
      >
        <Mascot size={46} idleClip="blink" />
      </TipCard>
    </Appear>
  )
}

const tipTexts: Record<ScanMode, readonly [text: Text, callToAction?: Text]> = {
  single: ['Enough bricks for a nice little build. ', 'Let’s go!'],
  collection: ['Now rebuild your sets into something cool!'],
  multiscan: ['Let’s build smth fun with all the pockets!'],
}

/** Tip that sends the user to the ideas or to the leaderboard. Shown below the bricks of a mode. */
export function WorkshopTips(props: TipProps) {
  const tip = useStateOf(props.userParts, ({ data }) => tipFor(props.mode, data))
  if (tip === 'ideas') return <IdeasTip {...props} />
  return tip === 'leaderboard' && <LeaderboardTip {...props} />
}

function IdeasTip({ workshop, userParts, mode }: TipProps) {
  const t = useText()
  const navigator = useNavigator()
  const data = useStateOf(userParts, (state) => state.data)
  const hasFullMatch = useStateOf(workshop, (state) => state.hasFullMatch)
  const mascotAnimator = useMascotGreeting(data.scanDate)

  const [text, callToAction] = tipTexts[mode]
  const showIdeas = () => {
    workshop.ideasTapped(mode)
    navigator.selectTab('ideas')
  }
  const tip = (
    <TipCard
      text={
        <>
          {t(
            mode === 'single' && hasFullMatch === false
              ? 'See which ideas your bricks come closest to. '
              : text,
          )}
          {callToAction && <em>{t(callToAction)}</em>}
        </>
      }
      picture={mode === 'single' ? undefined : data[mode].items[0]?.imageUrl}
      isDark={mode !== 'single'}
      pointsAt={{ tabIndex: 1 }}
      onTap={showIdeas}
    >
      {mode === 'single' ? (
        <Mascot size={50} animator={mascotAnimator} />
      ) : (
        <Mascot size={46} idleClip="blink" />
      )}
    </TipCard>
  )
  // Invisible until its text is known, so that the page doesn't move when the tip appears.
  if (mode === 'single' && hasFullMatch === null) return <div className={styles.invisible}>{tip}</div>
  return (
    <Appear delayMs={150} className={mode === 'single' ? undefined : styles.extra}>
      {tip}
    </Appear>
  )
}

/** Shows the user's rank among all collectors of bricks. */
function LeaderboardTip({ workshop }: TipProps) {
  const t = useText()
  const navigator = useNavigator()
  const rank = useStateOf(workshop, (state) => state.rank)
  if (rank === null) return null
  const showLeaderboard = () => {
    workshop.leaderboardTapped()
    navigator.selectTab('profile')
  }
  return (
    <Appear delayMs={150} className={styles.extra}>
      <TipCard
        text={
          <>
            {t('Collectors race')}
            <br />
            <em>{t('see your rank>')}</em>
          </>
        }
        isDark
        pointsAt={{ tabIndex: 4 }}
        onTap={showLeaderboard}
      >
        <span className={styles.badge}>
          <span className={styles.plate}>#{rank}</span>
        </span>
      </TipCard>
    </Appear>
  )
}

/** Lets the mascot celebrate a new scan. */
function useMascotGreeting(scanDate: Date | null): MascotAnimator {
  const [mascot] = useState(() => new MascotAnimator())
  const scanTime = scanDate?.getTime()
  const greetedScanTime = useRef(scanTime)
  useEffect(() => {
    const isNew = greetedScanTime.current !== scanTime
    greetedScanTime.current = scanTime
    const greeting: MascotStep = { intro: isNew ? ['joy', 'look_down'] : [400, 'look_down'] }
    void mascot.play({ ...greeting, loop: [5000, 'blink'] })
    return () => mascot.stop()
  }, [mascot, scanTime])
  return mascot
}
