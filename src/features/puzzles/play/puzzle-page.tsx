import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useNavigator } from '../../../core/navigation/navigator'
import { useBackHandler } from '../../../core/navigation/use-back-handler'
import type { SettingsBloc } from '../../../core/settings/settings-bloc'
import { useStateOf } from '../../../core/use-state-of'
import { smoothScrollTo, IconButton, Loaded, Loader } from '../../../design-system'
import { useText } from '../../../l10n'
import { keepAwake } from '../../../platform/screen'
import { openAllLessons, openLesson } from '../lessons/lessons'
import type { Lesson } from '../lessons/puzzle-lessons'
import { PickingStep } from './picking'
import { type PuzzleScreenBloc, type PuzzleScreenStep, stepOf } from './puzzle-bloc'
import styles from './puzzle-page.module.css'
import { SolvedStep } from './solved'
import { SolvingStep } from './solving'

interface PuzzlePageProps {
  game: PuzzleScreenBloc
  settings: SettingsBloc
  args: { readonly isFirst?: boolean }
}

/** A puzzle in three steps: find the bricks, build the figurine, see the solution. */
export function PuzzlePage({ game, settings, args: { isFirst = false } }: PuzzlePageProps) {
  const t = useText()
  const navigator = useNavigator()
  const step = useStateOf(game, ({ data }) => data && stepOf(data.item))
  const [areHintsHidden, setHintsHidden] = useState(false)
  const scroller = useRef<HTMLDivElement>(null)
  useEffect(() => keepAwake(), [])
  useLesson(game, isFirst ? step : null)
  const backToPicking = () => game.stepChanged('picking')
  useBackHandler(step === 'solving', backToPicking)

  return (
    <div className={styles.page}>
      <Loaded of={game} placeholder={<Loader />} goneText={t('This puzzle is no longer here')}>
        {(puzzle) =>
          step === 'solved' ? (
            <SolvedStep game={game} puzzle={puzzle} />
          ) : (
            // The picking step and the solving step both stay mounted, so that the user finds them unchanged
            // after going back.
            <>
              <PickingStep
                game={game}
                puzzle={puzzle}
                isShown={step === 'picking'}
                tips={isFirst ? settings : undefined}
              />
              <SolvingStep
                game={game}
                puzzle={puzzle}
                isShown={step === 'solving'}
                scroller={scroller}
                onHintsHiddenChange={setHintsHidden}
              />
            </>
          )
        }
      </Loaded>
      <header className={styles.bar}>
        {step === 'solving' && (
          <IconButton icon="back-m" label={t('Back')} className={styles.button} onClick={backToPicking} />
        )}
        {step && step !== 'solved' && (
          <IconButton
            icon="question-m"
            label={t('Help')}
            className={styles.button}
            onClick={() => void openAllLessons(game.lessons)}
          />
        )}
        {step === 'solving' && areHintsHidden && (
          <IconButton
            icon="bulb-m-slim"
            label={t('Hints')}
            className={styles.button}
            onClick={() => smoothScrollTo(scroller.current, { top: 0 })}
          />
        )}
        <IconButton
          icon="close-m"
          label={t('Close')}
          className={`${styles.button} ${styles.close}`}
          onClick={() => navigator.pop()}
        />
      </header>
    </div>
  )
}

/** Delay before a lesson covers the page, so that the user sees the page first. */
const lessonDelayMs = 700

function useLesson(game: PuzzleScreenBloc, step: PuzzleScreenStep | null): void {
  const open = useEffectEvent((lesson: Lesson) => void openLesson(game.lessons, lesson))
  useEffect(() => {
    if (step !== 'picking' && step !== 'solving') return
    const timer = setTimeout(() => open(step), lessonDelayMs)
    return () => clearTimeout(timer)
  }, [step])
}
