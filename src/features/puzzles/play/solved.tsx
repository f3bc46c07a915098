import { useState } from 'react'
import { useNavigator } from '../../../core/navigation/navigator'
import {
  AppImage,
  type WithLoader,
  DestructiveCell,
  MenuButton,
  openActionMenu,
  PinchZoom,
  PrimaryButton,
  tryWithToast,
} from '../../../design-system'
import { type Text, useText } from '../../../l10n'
import { PuzzleFace } from '../card/puzzle-face'
import type { PlayedPuzzle, PuzzleScreenBloc } from './puzzle-bloc'
import styles from './puzzle-page.module.css'
import { Section } from './section'

/** Pairs of titles: one for the card, one for the user's photo. */
const titles: readonly (readonly [Text, Text])[] = [
  ['The beauty you’ve found', 'The marvel you’ve built'],
  ['Yet another discovery', 'And here’s your build'],
  ['Beautiful finding', 'Marvelous build'],
  ['Now, that’s the treasure!', 'Now, that’s the build!'],
  ['A find of a lifetime', 'And a beautiful build'],
  ['Congrats!', 'Here’s your build'],
  ['What a treasure!', 'What a build!'],
  ['What a find!', 'And here’s your build'],
  ['What a catch!', 'What a build!'],
]

/** Last step: shows the solved card and the photo of the user's build. */
export function SolvedStep({ game, puzzle: { item } }: { game: PuzzleScreenBloc; puzzle: PlayedPuzzle }) {
  const t = useText()
  const navigator = useNavigator()
  const [[cardTitle, buildTitle]] = useState(() => titles[Math.floor(Math.random() * titles.length)]!)
  const removePhoto = async (withLoader: WithLoader) => {
    const isConfirmed = await openActionMenu<boolean>(
      (close) => (
        <DestructiveCell icon="delete-m" onClick={() => close(true)}>
          {t('Delete photo')}
        </DestructiveCell>
      ),
      { label: t('Your build') },
    )
    if (isConfirmed) await withLoader(tryWithToast(game.photoRemoved()))
  }
  return (
    <>
      <div className={styles.scroll}>
        <Section title={t(cardTitle)}>
          <div className={styles.card}>
            <PuzzleFace puzzle={item} />
          </div>
        </Section>
        <Section
          title={t(buildTitle)}
          end={item.solutionImageUrl && <MenuButton className={styles.menu} onOpen={removePhoto} />}
        >
          <div className={styles.result}>
            {item.solutionImageUrl ? (
              <PinchZoom>
                <AppImage
                  src={item.solutionImageUrl}
                  alt={t('Your build')}
                  fit="cover"
                  placeholder
                  className={styles.build}
                />
              </PinchZoom>
            ) : (
              <p className={styles.deleted}>{t('The photo was deleted')}</p>
            )}
          </div>
        </Section>
      </div>
      <div className={styles.foot}>
        <PrimaryButton wide tone="white" data-testid="pzlSolvedDoneButton" onClick={() => navigator.pop()}>
          {t('Done')}
        </PrimaryButton>
      </div>
    </>
  )
}
