import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'
import type { PuzzleCollection, PuzzleItem } from '../../../core/models/puzzle'
import {
  AppImage,
  IconButton,
  MotionToken,
  prefersReducedMotion,
  PrimaryButton,
  useTimedSteps,
} from '../../../design-system'
import { catalogueName, type Text, useText } from '../../../l10n'
import { setStatusBar } from '../../../platform/screen'
import { AlbumGrid } from '../album/album-grid'
import styles from './reveal.module.css'

const magicWords: readonly Text[] = [
  'Kapow!',
  'Alohomora!',
  'Ta-da-da-dah!',
  'Huzzah!',
  'Eureka!',
  'Alakazam!',
  'Shazam!',
  'Voila!',
  'Aha!',
  'Abracadabra!',
  'Zing!',
  'Ta-da!',
]

interface RevealProps {
  /** The photo that was sent. */
  photo: ReactNode
  puzzle: PuzzleItem
  /** As it was before; null while it isn't known. */
  album: PuzzleCollection | null
  onDone: () => void
}

/** The photo is sent: it makes room for the figurine, which then takes its place among the others. */
export function Reveal({ photo, puzzle, album, onDone }: RevealProps) {
  const t = useText()
  const [magicWord] = useState(() => magicWords[Math.floor(Math.random() * magicWords.length)]!)
  const [isPlaced, setPlaced] = useState(false)
  const answer = useRef<HTMLDivElement>(null)
  const grid = useRef<HTMLUListElement>(null)
  const place = album?.puzzles.some(({ id }) => id === puzzle.id) ? album : null
  const passed = useTimedSteps([50, 1400])
  const step = passed > 1 && place ? 'album' : passed > 0 ? 'answer' : 'photo'
  useEffect(() => setStatusBar('#000'), [])

  const fly = useEffectEvent(() => {
    const slot = grid.current!.querySelector('[data-found] [data-shown]')!
    void flyInto(answer.current!.firstElementChild!, slot).then(() => setPlaced(true))
  })
  useEffect(() => {
    if (step === 'album') fly()
  }, [step])

  return (
    <div className={styles.page} data-step={step} data-testid="pzlReveal">
      <div className={styles.photo}>{photo}</div>
      <h1 className={styles.title}>{t('Your build')}</h1>
      {/* Its pictures come while the answer is looked at. */}
      {place && (
        <div className={styles.album} inert={step !== 'album'}>
          <AlbumGrid
            ref={grid}
            isDark
            found={{ id: puzzle.id, isThere: isPlaced }}
            puzzles={place.puzzles.map((one) =>
              one.id === puzzle.id ? { ...one, progress: 'solved' } : one,
            )}
          />
          <p className={styles.news} data-testid="pzlSolvedCollectionText">
            {t('newCollectibleInSet', { set: catalogueName(t, place.name) })}
          </p>
        </div>
      )}
      {step !== 'photo' && (
        <div
          ref={answer}
          className={styles.answer}
          data-leaving={step === 'album' || undefined}
          data-placed={isPlaced || undefined}
        >
          <AppImage src={puzzle.imageUrl} alt={puzzle.name} className={styles.figure} />
          <p className={styles.call}>{t(magicWord)}</p>
        </div>
      )}
      <IconButton icon="close-m" label={t('Close')} className={styles.close} onClick={onDone} />
      <footer className={styles.controls}>
        <PrimaryButton tone="white" data-testid="pzlResultDoneButton" onClick={onDone}>
          {t('Done')}
        </PrimaryButton>
      </footer>
    </div>
  )
}

async function flyInto(figure: Element, slot: Element): Promise<void> {
  if (prefersReducedMotion()) return
  const [from, to] = [figure, slot].map((element) => element.getBoundingClientRect())
  const x = to!.x + to!.width / 2 - from!.x - from!.width / 2
  const y = to!.y + to!.height / 2 - from!.y - from!.height / 2
  const scale = Math.min(to!.width / from!.width, to!.height / from!.height)
  const end = { transform: `translate(${x}px, ${y}px) scale(${scale})` }
  await figure.animate([{ transform: 'none' }, end], { ...MotionToken.medium, fill: 'forwards' }).finished
}
