import { throwUnlessApiError } from '../../../core/api/api'
import { LoadedBloc } from '../../../core/loaded-bloc'
import type { Picture } from '../../../core/models/image'
import type { Box, Brick } from '../../../core/models/brick'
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
  withTileOpened,
  withHintUsed,
} from './puzzle-hints'

declare module '../../../core/events' {
  interface AppEvents {
    /** Sent before a puzzle is loaded, so that its unsaved progress is sent to the server first. */
    PuzzleLoadRequested: { readonly puzzleId: string }
  }
}

export interface PlayedPuzzle extends Omit<PuzzleDetails, 'usedHints'> {
  readonly hints: PuzzleHints
  /** Photo of the quick-play scan; null if there is none. */
  readonly scanPhoto: Picture | null
  /** Bricks in the quick-play scan that the puzzle needs. */
  readonly userParts: readonly Brick[]
}

export type PuzzleScreenStep = 'picking' | 'solving' | 'solved'

export function stepOf({ progress }: PuzzleItem): PuzzleScreenStep {
  return progress === 'solving' || progress === 'solved' ? progress : 'picking'
}

/**
 * State of a puzzle, from finding the bricks to the solution. Progress is saved on the server, so that the
 * user can continue later. While the server can't be reached, the user plays on, and the progress is saved
 * afterwards.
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
      const puzzle = await loadPuzzle(api, puzzleId)
      // Updates the deck, which may still show the puzzle as unsolved if it was solved on another phone.
      if (puzzle.item.progress === 'solved') events.send('SolvedPuzzleLoaded', { puzzle: puzzle.item })
      return puzzle
    })
    this.onClose(
      events.on('PuzzleProgressChanged', ({ puzzle }) => {
        if (puzzle.id === puzzleId && puzzle.progress === 'solved') this.updateData({ item: puzzle })
      }),
    )
    // If the page is closed with unsaved progress, these listeners stay until the progress has been saved or
    // the user has changed.
    const unsubscribers = [
      events.on('ConnectionRestored', () => void this.#saveProgress()),
      events.on(
        'PuzzleLoadRequested',
        (request) => request.puzzleId === puzzleId && void this.#saveProgress(),
      ),
      events.on('SignOutStarted', () => this.flushProgress()),
      events.on('UserChanged', () => this.isClosed && this.#stopSaving()),
    ]
    this.#stopSaving = () => unsubscribers.forEach((unsubscribe) => unsubscribe())
    this.onClose(() => this.#isSaved && !this.#isSaving && this.#stopSaving())
    this.onClose(
      events.on('PartsChanged', ({ pile }) => {
        if (!pile) return
        // After a new scan, the user has to find the bricks in another photo, so the puzzle is loaded again.
        this.emit({ data: null })
        void this.load()
      }),
    )
  }

  /** Switches between finding the bricks and building. */
  stepChanged(step: 'picking' | 'solving'): void {
    const { data } = this.state
    if (!data || data.item.progress === 'solved') return
    this.#applyProgress({
      item: { ...data.item, progress: step === 'solving' ? 'solving' : 'pickingBricks' },
    })
  }

  /**
   * Returns how long the user still has to wait for a hint. The countdown starts with the first call, and
   * continues while the app is closed.
   */
  secondsUntilAvailable({ hintType, timeInterval }: PuzzleHint): number {
    const { preferences } = this.services
    const now = Date.now()
    const waitStartPreference = numberPreference(`hintAwaited/${this.puzzleId}/${hintType}`, now)
    // If the phone's clock was set back, the stored time is in the future. The countdown then starts again.
    const waitStart = Math.min(preferences.get(waitStartPreference), now)
    preferences.set(waitStartPreference, waitStart)
    return Math.max(0, timeInterval - Math.floor((now - waitStart) / 1000))
  }

  hintUsed(type: PuzzleHintType): void {
    const { data } = this.state
    if (data && !data.hints[type].isUsed) this.#applyProgress({ hints: withHintUsed(data.hints, type) })
  }

  tileOpened(tile: number): void {
    const { data } = this.state
    const hints = data && withTileOpened(data.hints, tile)
    if (hints && hints !== data.hints) this.#applyProgress({ hints })
  }

  async photoRemoved(): Promise<void> {
    const { api, events } = this.services
    const options = { retryUnlessChanged: [this.puzzleId] }
    const puzzle = await savePuzzleSolution(api, this.puzzleId, {}, options)
    events.send('PuzzleProgressChanged', { puzzle })
  }

  #applyProgress(change: Partial<PlayedPuzzle>): void {
    this.updateData(change)
    this.#isSaved = false
    void this.#saveProgress()
  }

  /**
   * Sends the latest progress without waiting for a pending request. Call this when the user leaves the app,
   * because the browser may stop the page.
   */
  flushProgress(): void {
    void this.#sendProgress()
  }

  /** Sends one change after the other, so that the newest one is saved last. */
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

  /** Returns whether there may be more changes to send. */
  async #sendProgress(): Promise<boolean> {
    const { api, events } = this.services
    const { data } = this.state
    // Nothing has to be sent for a solved puzzle, which was saved with its photo. `data` is null while the
    // puzzle reloads for another user or scan.
    if (this.#isSaved || !data || data.item.progress === 'solved') return false
    const { item, hints } = data
    // Set before the request, because the user may change something while it is pending.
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

async function loadPuzzle(api: PickServices<'api'>['api'], puzzleId: string): Promise<PlayedPuzzle> {
  const [{ usedHints, ...puzzle }, config, scanPhoto, userParts] = await Promise.all([
    fetchPuzzle(api, puzzleId),
    fetchPuzzleHintsConfig(api),
    fetchScanPhoto(api),
    fetchUserPartsForIdea(api, puzzleId, 'single'),
  ])
  return { ...puzzle, hints: createHints(puzzle.item, usedHints, config), scanPhoto, userParts }
}

/** Returns where the bricks of a part are in the photo. */
export function brickBoxesOf({ userParts }: PlayedPuzzle, partNumber: string): readonly Box[] {
  return userParts
    .filter(({ partNum, isAvailable }) => partNum === partNumber && isAvailable)
    .map(({ boundingBox }) => boundingBox)
}
