import type { RefObject } from 'react'
import { useNavigator } from '../../../core/navigation/navigator'
import { AppImage, PrimaryButton, useVisibility } from '../../../design-system'
import { catalogueName, useText } from '../../../l10n'
import { Hints } from './hints'
import type { PlayedPuzzle, PuzzleScreenBloc } from './puzzle-bloc'
import { usedHintCount } from './puzzle-hints'
import styles from './puzzle-page.module.css'
import { Section } from './section'

interface SolvingStepProps {
  game: PuzzleScreenBloc
  puzzle: PlayedPuzzle
  isShown: boolean
  scroller: RefObject<HTMLDivElement | null>
  /** Called when the user scrolls the hints out of view, or back. */
  onHintsHiddenChange: (areHidden: boolean) => void
}

/** Second step: build the figurine with the help of the hints and the build order. */
export function SolvingStep({ game, puzzle, isShown, scroller, onHintsHiddenChange }: SolvingStepProps) {
  const t = useText()
  const navigator = useNavigator()
  const { item, hints, pages } = puzzle
  const hintsSection = useVisibility<HTMLElement>({
    threshold: 0.1,
    onShown: () => onHintsHiddenChange(false),
    onHidden: () => onHintsHiddenChange(true),
  })
  return (
    <div className={styles.step} data-shown={isShown || undefined} inert={!isShown}>
      <div ref={scroller} className={styles.scroll}>
        <Section title={t('Start')}>
          <p className={styles.text}>
            {t(
              'Playtime! Unravel the shape of the secret figurine following the build order or even create something entirely of\u00a0your own.',
            )}
          </p>
        </Section>
        <Section
          ref={hintsSection}
          title={t('Hints')}
          end={
            <span className={styles.count}>
              {usedHintCount(hints)}/{Object.keys(hints).length}
            </span>
          }
        >
          <Hints game={game} puzzle={puzzle} isBuilding={isShown} />
        </Section>
        <ol>
          {pages.map((parts, index) => (
            // The order of the pages never changes, so the index is a stable key.
            <li key={index} className={styles.bricks}>
              <span className={styles.number}>{index + 1}</span>
              {parts.map(({ partNumber, name, imageUrl }, brickIndex) => (
                <AppImage
                  key={brickIndex}
                  src={imageUrl}
                  alt={catalogueName(t, name) || partNumber}
                  className={styles.brick}
                />
              ))}
            </li>
          ))}
        </ol>
        <Section title={t('Finish')}>
          <p className={styles.text}>
            {t(
              'Once you’re done, take a\u00a0photo of your build to\u00a0reveal the mystery of the secret figurine.',
            )}
          </p>
        </Section>
      </div>
      <div className={styles.foot}>
        <PrimaryButton
          wide
          tone="white"
          icon="camera-m-maxi"
          data-testid="pzlSolvingDoneButton"
          onClick={() => void navigator.push('/takePuzzlePhotoScreen', { puzzleId: item.id })}
        >
          {t('Take photo')}
        </PrimaryButton>
      </div>
    </div>
  )
}
