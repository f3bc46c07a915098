import { throwUnlessApiError } from '../../../core/api/api'
import { LoadedBloc } from '../../../core/loaded-bloc'
import type { Picture } from '../../../core/models/image'
import type { Box, PilePart } from '../../../core/models/pile-part'
import type { PuzzleItem } from '../../../core/models/puzzle'
import type { PickServices } from '../../../core/services'
import { numberPreference } from '../../../core/storage/preferences'
import { fetchUserPartsForIdea } from '../../ideas'
import { fetchScanPhoto } from '../../parts-source'
import { fetchPuzzle, savePuzzleSolution } from '../api'
import type { PuzzleLessons } from '../lessons/puzzle-lessons'
import type { PuzzleDetails } from './puzzle-details'
import {
  clientHintsText,
  fetchPuzzleHintsConfig,
  createHints,
  type PuzzleHint,
  type PuzzleHints,
  type PuzzleHintType,
  withBitOpened,
  withHintUsed,
} from './puzzle-hints'

declare module '../../../core/events' {
  interface AppEvents {
    /** The server is about to be asked for it: whoever has steps to tell does so first. */
    PuzzleLoadRequested: { readonly puzzleId: string }
  }
}

export interface PlayedPuzzle extends Omit<PuzzleDetails, 'usedHints'> {
  readonly hints: PuzzleHints
  /** The user's pile; null when it has no photo. */
  readonly scanPhoto: Picture | null
  /** The bricks in it that the puzzle needs. */
  readonly userParts: readonly PilePart[]
}

export type PuzzleScreenStep = 'picking' | 'solving' | 'solved'

export function stepOf({ progress }: PuzzleItem): PuzzleScreenStep {
  return progress === 'solving' || progress === 'solved' ? progress : 'picking'
}

/**
 * One puzzle from the first brick to the answer. The server notes how far the user is, so that they can go on there;
 * while it is away they play on, and it learns of it as soon as it is back.
 */
export class PuzzleScreenBloc extends LoadedBloc<PlayedPuzzle> {
  #isSaved = true
  #isSaving = false
  readonly #stopSaving: () => void

  constructor(
    private readonly services: PickServices<'api' | 'events' | 'preferences'>,
    readonly lessons: PuzzleLessons,
    private readonly puzzleId: string,
  ) {
    const { api, events } = services
    super(events, async () => {
      events.send('PuzzleLoadRequested', { puzzleId })
      const game = await loadGame(api, puzzleId)
      // It may have been solved on another phone, which the deck that led here doesn't know then.
      if (game.item.progress === 'solved') events.send('SolvedPuzzleLoaded', { puzzle: game.item })
      return game
    })
    this.onClose(
      events.on('PuzzleProgressChanged', ({ puzzle }) => {
        if (puzzle.id === puzzleId && puzzle.progress === 'solved') this.change({ item: puzzle })
      }),
    )
    // Whoever has left without a network still has steps to tell, as long as they are the same user.
    const unsubscribers = [
      events.on('ConnectionRestored', () => void this.#saveProgress()),
      events.on(
        'PuzzleLoadRequested',
        (request) => request.puzzleId === puzzleId && void this.#saveProgress(),
      ),
      events.on('UserChanged', () => this.isClosed && this.#stopSaving()),
    ]
    this.#stopSaving = () => unsubscribers.forEach((unsubscribe) => unsubscribe())
    this.onClose(() => this.#isSaved && !this.#isSaving && this.#stopSaving())
    this.onClose(
      events.on('PartsChanged', ({ pile }) => {
        if (!pile) return
        // The photo in which the bricks lie is another one.
        this.emit({ data: null })
        void this.load()
      }),
    )
  }

  /** Between looking for the bricks and building with them, to and fro. */
  stepChanged(step: 'picking' | 'solving'): void {
    const { data } = this.state
    if (!data || data.item.progress === 'solved') return
    this.#applyProgress({
      item: { ...data.item, progress: step === 'solving' ? 'solving' : 'pickingBricks' },
    })
  }

  /** Until a hint can be opened. The wait begins when it is asked for first, and goes on while the app is closed. */
  secondsUntilAvailable({ hintType, timeInterval }: PuzzleHint): number {
    const { preferences } = this.services
    const waitStartPreference = numberPreference(`hintAwaited/${this.puzzleId}/${hintType}`, Date.now())
    const waitStart = preferences.get(waitStartPreference)
    preferences.set(waitStartPreference, waitStart)
    return Math.max(0, timeInterval - Math.floor((Date.now() - waitStart) / 1000))
  }

  hintUsed(type: PuzzleHintType): void {
    const { data } = this.state
    if (data && !data.hints[type].isUsed) this.#applyProgress({ hints: withHintUsed(data.hints, type) })
  }

  bitOpened(bit: number): void {
    const { data } = this.state
    const hints = data && withBitOpened(data.hints, bit)
    if (hints && hints !== data.hints) this.#applyProgress({ hints })
  }

  async photoRemoved(): Promise<void> {
    const { api, events } = this.services
    const puzzle = await savePuzzleSolution(api, this.puzzleId, {}, { isIdempotent: true })
    events.send('PuzzleProgressChanged', { puzzle })
  }

  #applyProgress(change: Partial<PlayedPuzzle>): void {
    this.change(change)
    this.#isSaved = false
    void this.#saveProgress()
  }

  /** To be called when the user leaves: what waits for an answer to the step before could be lost. */
  flushProgress(): void {
    void this.#sendProgress()
  }

  /** One after the other, so that the last word is the newest. */
  async #saveProgress(): Promise<void> {
    if (this.#isSaving) return
    this.#isSaving = true
    try {
      while (await this.#sendProgress());
    } finally {
      this.#isSaving = false
      if (this.isClosed && this.#isSaved) this.#stopSaving()
    }
  }

  /** Gives whether there may be more to send. */
  async #sendProgress(): Promise<boolean> {
    const { api, events } = this.services
    const { data } = this.state
    // The photo has said it all; and nobody's game is there while the user changes.
    if (this.#isSaved || !data || data.item.progress === 'solved') return false
    const { item, hints } = data
    this.#isSaved = true
    try {
      const changes = { progress: item.progress, clientHints: clientHintsText(hints) }
      const puzzle = await savePuzzleSolution(api, this.puzzleId, changes)
      events.send('PuzzleProgressChanged', { puzzle })
      return true
    } catch (error) {
      this.#isSaved = false
      throwUnlessApiError(error)
      return false
    }
  }
}

async function loadGame(api: PickServices<'api'>['api'], puzzleId: string): Promise<PlayedPuzzle> {
  const [{ usedHints, ...puzzle }, config, scanPhoto, userParts] = await Promise.all([
    fetchPuzzle(api, puzzleId),
    fetchPuzzleHintsConfig(api),
    fetchScanPhoto(api),
    fetchUserPartsForIdea(api, puzzleId, 'single'),
  ])
  return { ...puzzle, hints: createHints(puzzle.item, usedHints, config), scanPhoto, userParts }
}

/** Where pieces of a part lie in the photo. */
export function pieceBoxesOf({ userParts }: PlayedPuzzle, partNumber: string): readonly Box[] {
  return userParts
    .filter(({ partNum, isAvailable }) => partNum === partNumber && isAvailable)
    .map(({ boundingBox }) => boundingBox)
}
