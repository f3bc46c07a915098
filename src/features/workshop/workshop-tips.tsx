import { useEffect, useRef, useState } from 'react'
import { type ScanMode, scanModes } from '../../core/models/scan-mode'
import { useNavigator } from '../../core/navigation/navigator'
import { useStateOf } from '../../core/use-state-of'
import { Appear, type MascotStep, Mascot, MascotAnimator } from '../../design-system'
import { type Text, useText } from '../../l10n'
import { ReviewedShare } from '../pockets'
import { TipCard } from './tip-card'
import { nextWay, tipFor } from './tips'
import type { WorkshopPageProps } from './workshop-page'
import styles from './workshop-tips.module.css'

interface TipProps extends WorkshopPageProps {
  way: ScanMode
}

/** Above a page: the next way to build, or how much of the pockets was looked through. */
export function WorkshopSourceHint({ userParts, way }: TipProps) {
  const t = useText()
  const data = useStateOf(userParts, (state) => state.data)
  if (way === 'multiscan') {
    const { brickCount } = data.multiscan
    if (brickCount === 0) return null
    return <ReviewedShare done={data.verifiedBrickCount} total={brickCount} className={styles.reviewed} />
  }
  const next = nextWay(way, data)
  if (!next) return null
  const [call, text]: [Text, Text] =
    next === 'collection'
      ? ['Add your sets', ' and reveal their potential!']
      : ['Craft pockets ', 'and unlock complex builds!']
  return (
    <Appear after={150} className={styles.hint}>
      <TipCard
        text={
          <>
            <em>{t(call)}</em>
            {t(text)}
          </>
        }
        pointsAt={{ way: scanModes.indexOf(next) }}
        onTap={() => userParts.workshopModeChanged(next)}
      >
        <Mascot size={46} habit="blink" />
      </TipCard>
    </Appear>
  )
}

const words: Record<ScanMode, readonly [text: Text, call?: Text]> = {
  single: ['Enough bricks for a nice little build. ', 'Let’s go!'],
  collection: ['Now rebuild your sets into something cool!'],
  multiscan: ['Let’s build smth fun with all the pockets!'],
}

/** Below a page: where to go from here. */
export function WorkshopTips(props: TipProps) {
  const tip = useStateOf(props.userParts, ({ data }) => tipFor(props.way, data))
  if (tip === 'ideas') return <IdeasTip {...props} />
  return tip === 'leaderboard' && <LeaderboardTip {...props} />
}

function IdeasTip({ workshop, userParts, way }: TipProps) {
  const t = useText()
  const navigator = useNavigator()
  const data = useStateOf(userParts, (state) => state.data)
  const canFinish = useStateOf(workshop, (state) => state.canFinish)
  const greeter = useGreeter(data.scanDate)

  const [text, call] = words[way]
  const showIdeas = () => {
    workshop.ideasTapped(way)
    navigator.selectTab('ideas')
  }
  const tip = (
    <TipCard
      text={
        <>
          {t(
            way === 'single' && canFinish === false ? 'See which ideas your bricks come closest to. ' : text,
          )}
          {call && <em>{t(call)}</em>}
        </>
      }
      picture={way === 'single' ? undefined : data[way].items[0]?.imageUrl}
      isDark={way !== 'single'}
      pointsAt={{ tab: 1 }}
      onTap={showIdeas}
    >
      {way === 'single' ? <Mascot size={50} animator={greeter} /> : <Mascot size={46} habit="blink" />}
    </TipCard>
  )
  // It keeps its room until it is known what it says.
  if (way === 'single' && canFinish === null) return <div className={styles.unsaid}>{tip}</div>
  return (
    <Appear after={150} className={way === 'single' ? undefined : styles.extra}>
      {tip}
    </Appear>
  )
}

/** Who collects bricks wants to know how many others have. */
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
    <Appear after={150} className={styles.extra}>
      <TipCard
        text={
          <>
            {t('Collectors race')}
            <br />
            <em>{t('see your rank>')}</em>
          </>
        }
        isDark
        pointsAt={{ tab: 4 }}
        onTap={showLeaderboard}
      >
        <span className={styles.badge}>
          <span className={styles.plate}>#{rank}</span>
        </span>
      </TipCard>
    </Appear>
  )
}

/** The mascot is glad about a new scan. */
function useGreeter(scanDate: Date | null): MascotAnimator {
  const [mascot] = useState(() => new MascotAnimator())
  const scanTime = scanDate?.getTime()
  const greeted = useRef(scanTime)
  useEffect(() => {
    const isNew = greeted.current !== scanTime
    greeted.current = scanTime
    const greeting: MascotStep = { first: isNew ? ['joy', 'look_down'] : [400, 'look_down'] }
    void mascot.play({ ...greeting, again: [5000, 'blink'] })
    return () => mascot.stop()
  }, [mascot, scanTime])
  return mascot
}
