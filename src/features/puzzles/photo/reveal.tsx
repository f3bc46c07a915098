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

/** How long to show the photo alone, and then the figurine before it moves to the album. */
const stepDelaysMs = [50, 1400]

interface RevealProps {
  /** The user's photo, which was just uploaded. */
  photo: ReactNode
  puzzle: PuzzleItem
  /** The album as it was before this puzzle was solved; null until it has loaded. */
  album: PuzzleCollection | null
  onDone: () => void
}

/** Reveals the figurine after the photo was uploaded, then moves it to its slot in the album. */
export function Reveal({ photo, puzzle, album, onDone }: RevealProps) {
  const t = useText()
  const [magicWord] = useState(() => magicWords[Math.floor(Math.random() * magicWords.length)]!)
  const [hasLanded, setHasLanded] = useState(false)
  const figurine = useRef<HTMLDivElement>(null)
  const grid = useRef<HTMLUListElement>(null)
  const albumOfPuzzle = album?.puzzles.some(({ id }) => id === puzzle.id) ? album : null
  const passedSteps = useTimedSteps(stepDelaysMs)
  const step = passedSteps > 1 && albumOfPuzzle ? 'album' : passedSteps > 0 ? 'figurine' : 'photo'
  useEffect(() => setStatusBar('#000'), [])

  const flyIntoAlbum = useEffectEvent(() => {
    const target = grid.current!.querySelector('[data-revealed] [data-shown]')!
    void flyInto(figurine.current!.firstElementChild!, target).then(() => setHasLanded(true))
  })
  useEffect(() => {
    if (step === 'album') flyIntoAlbum()
  }, [step])

  return (
    <div className={styles.page} data-step={step} data-testid="pzlReveal">
      <div className={styles.photo}>{photo}</div>
      <h1 className={styles.title}>{t('Your build')}</h1>
      {/* The album is rendered in advance, so that its pictures load while the user looks at the figurine. */}
      {albumOfPuzzle && (
        <div className={styles.album} inert={step !== 'album'}>
          <AlbumGrid
            ref={grid}
            isDark
            revealed={{ id: puzzle.id, hasLanded }}
            puzzles={albumOfPuzzle.puzzles.map((item) =>
              item.id === puzzle.id ? { ...item, progress: 'solved' } : item,
            )}
          />
          <p className={styles.newCollectible} data-testid="pzlSolvedCollectionText">
            {t('newCollectibleInSet', { set: catalogueName(t, albumOfPuzzle.name) })}
          </p>
        </div>
      )}
      {step !== 'photo' && (
        <div
          ref={figurine}
          className={styles.figurine}
          data-leaving={step === 'album' || undefined}
          data-landed={hasLanded || undefined}
        >
          <AppImage src={puzzle.imageUrl} alt={puzzle.name} className={styles.picture} />
          <p className={styles.magicWord}>{t(magicWord)}</p>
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

async function flyInto(figure: Element, target: Element): Promise<void> {
  if (prefersReducedMotion()) return
  const [from, to] = [figure, target].map((element) => element.getBoundingClientRect())
  const x = to!.x + to!.width / 2 - from!.x - from!.width / 2
  const y = to!.y + to!.height / 2 - from!.y - from!.height / 2
  const scale = Math.min(to!.width / from!.width, to!.height / from!.height)
  const end = { transform: `translate(${x}px, ${y}px) scale(${scale})` }
  await figure.animate([{ transform: 'none' }, end], { ...MotionToken.medium, fill: 'forwards' }).finished
}
