import { isServerReached, throwUnlessApiError } from '../../../core/api/api'
import { createSerialQueue } from '../../../core/serial-queue'
import type { Brick } from '../../../core/models/brick'
import type { PickServices } from '../../../core/services'
import { StateHolder } from '../../../core/state-holder'
import { recogniseBrick, deleteBrick, fetchBricksOfScan, type BrickChange, updateBricks } from '../api'

interface EditableBricksState {
  /** The bricks with all changes of the user, including unsaved ones. */
  readonly bricks: readonly Brick[]
  /** Ids of the bricks whose box on the photo is new or was moved, until the server has recognised them. */
  readonly recognising: ReadonlySet<string>
}

type Change = (bricks: readonly Brick[]) => readonly Brick[]

declare module '../../../core/events' {
  interface AppEvents {
    /** A change to some bricks was saved. Other pages with the same bricks apply it too. */
    BricksSaved: { readonly by: EditableBricks; readonly change: Change }
  }
}

/**
 * Bricks that the user can edit. A change is visible immediately and saved in the background, even after the
 * page has closed. If it can't be saved, it is reverted, but later changes stay.
 */
export class EditableBricks extends StateHolder<EditableBricksState> {
  #savedBricks: readonly Brick[] = []
  /**
   * Changes that were saved on other pages before the first response arrived, which may not contain them.
   * Null once it has arrived.
   */
  #changesWhileLoading: Change[] | null = []
  #pendingChanges: readonly Change[] = []
  readonly #enqueue = createSerialQueue()
  #bricksById: { readonly bricks: readonly Brick[]; readonly map: ReadonlyMap<string, Brick> } | undefined
  #announceTimer: ReturnType<typeof setTimeout> | undefined
  /** Scans in which the server may have saved a change, although its response was lost. */
  readonly #uncertainScans = new Set<string>()

  /**
   * `isIncluded`: whether a brick belongs on the page, checked again after each change. `announceDelayMs`:
   * time without changes until `PartsChanged` is sent. Closing the page sends it immediately.
   */
  constructor(
    private readonly services: PickServices<'api' | 'events' | 'status'>,
    private readonly isIncluded: (brick: Brick) => boolean,
    private readonly announceDelayMs = 1000,
  ) {
    super({ bricks: [], recognising: new Set() })
    this.onClose(() => this.#announceTimer && this.#announce())
    this.onClose(
      services.events.on('BricksSaved', ({ by, change }) => {
        if (by === this) return
        this.#changesWhileLoading?.push(change)
        this.#updateSavedBricks(this.#applySaved(this.#savedBricks, change))
      }),
    )
  }

  /** Returns the current state of a brick; undefined if the page no longer contains it. */
  currentBrick({ partId }: Brick): Brick | undefined {
    const { bricks } = this.state
    if (this.#bricksById?.bricks !== bricks)
      this.#bricksById = { bricks, map: new Map(bricks.map((brick) => [brick.partId, brick])) }
    return this.#bricksById.map.get(partId)
  }

  /** Called with the bricks from the server. Pending changes are applied to them. */
  bricksLoaded(bricks: readonly Brick[]): void {
    const changes = this.#changesWhileLoading ?? []
    this.#changesWhileLoading = null
    this.#updateSavedBricks(changes.reduce((all, change) => this.#applySaved(all, change), bricks))
  }

  /** The change may come from a page with other bricks, so it only adds those that belong on this page. */
  #applySaved(bricks: readonly Brick[], change: Change): readonly Brick[] {
    const existingIds = new Set(bricks.map(({ partId }) => partId))
    return change(bricks).filter((brick) => existingIds.has(brick.partId) || this.isIncluded(brick))
  }

  #updateSavedBricks(bricks: readonly Brick[]): void {
    this.#savedBricks = bricks
    this.#emitBricks()
  }

  /** Keeps only the bricks whose pocket still exists. */
  retainBricks(isPresent: (brick: Brick) => boolean): void {
    this.#updateSavedBricks(this.#savedBricks.filter(isPresent))
  }

  /**
   * Changes bricks that all belong to the same scan. Like the methods below, it throws if the change can't be
   * saved.
   */
  bricksChanged(bricks: readonly Brick[], change: BrickChange): Promise<void> {
    const ids = new Set(bricks.map(({ partId }) => partId))
    return this.#applyOptimistically(
      bricks[0]!.scanId,
      (all) => all.map((brick) => (ids.has(brick.partId) ? { ...brick, ...change } : brick)),
      async () => {
        const updatedBricks = await updateBricks(this.services.api, bricks, change)
        // Bricks that are missing from the response were deleted on another phone, so they disappear here
        // too.
        const isNotDeleted = ({ partId }: Brick) =>
          !ids.has(partId) || updatedBricks.some((brick) => brick.partId === partId)
        return (all) => upsertBricks(updatedBricks)(all.filter(isNotDeleted))
      },
    )
  }

  brickDeleted(brick: Brick): Promise<void> {
    const removeBrick: Change = (all) => all.filter(({ partId }) => partId !== brick.partId)
    return this.#applyOptimistically(brick.scanId, removeBrick, async () => {
      await deleteBrick(this.services.api, brick)
      return removeBrick
    })
  }

  /** Saves a new or moved box. The server then recognises the brick in it. */
  async saveBox(brick: Brick): Promise<void> {
    const { partId } = brick
    this.emit({ recognising: new Set([...this.state.recognising, partId]) })
    try {
      await this.#applyOptimistically(brick.scanId, upsertBricks([brick]), async () =>
        upsertBricks([await recogniseBrick(this.services.api, brick)]),
      )
    } finally {
      this.emit({ recognising: new Set([...this.state.recognising].filter((id) => id !== partId)) })
    }
  }

  /** Waits for all pending changes, and returns the saved bricks. */
  async whenSaved(): Promise<readonly Brick[]> {
    while (this.#pendingChanges.length > 0) await this.#enqueue(async () => {})
    return this.#savedBricks
  }

  async #applyOptimistically(scanId: string, change: Change, save: () => Promise<Change>): Promise<void> {
    this.#pendingChanges = [...this.#pendingChanges, change]
    this.#emitBricks()
    const { events, status } = this.services
    const unsubscribers: (() => void)[] = []
    // When the user leaves the app, all queued changes are sent immediately, because the phone may then close
    // the app. After signing out, they could no longer be saved.
    const flushed = new Promise<void>((flush) => {
      unsubscribers.push(
        status.onBackground(flush),
        events.on('SignOutStarted', ({ waitUntil }) => {
          flush()
          waitUntil(saving)
        }),
      )
    })
    const saving = this.#enqueue(save, flushed)
    try {
      const savedChange = await saving
      this.#savedBricks = this.#applySaved(this.#savedBricks, savedChange)
      events.send('BricksSaved', { by: this, change: savedChange })
    } catch (error) {
      if (!isServerReached(error)) this.#reloadOnceReconnected(scanId)
      throw error
    } finally {
      for (const unsubscribe of unsubscribers) unsubscribe()
      this.#pendingChanges = this.#pendingChanges.filter((other) => other !== change)
      this.#emitBricks()
      this.#scheduleAnnouncement()
    }
  }

  /** Called when a response was lost, because the server may have saved the change that was reverted here. */
  #reloadOnceReconnected(scanId: string): void {
    if (this.#uncertainScans.has(scanId)) return
    this.#uncertainScans.add(scanId)
    const unsubscribe = this.services.events.on('ConnectionRestored', () => {
      unsubscribe()
      this.#uncertainScans.delete(scanId)
      this.#reloadScan(scanId).catch(throwUnlessApiError)
    })
  }

  #reloadScan(scanId: string): Promise<void> {
    const noChange: Change = (all) => all
    return this.#applyOptimistically(scanId, noChange, async () => {
      const bricks = await fetchBricksOfScan(this.services.api, scanId)
      const ids = new Set(bricks.map(({ partId }) => partId))
      const isPresent = (brick: Brick) => brick.scanId !== scanId || ids.has(brick.partId)
      return (all) => upsertBricks(bricks)(all.filter(isPresent))
    })
  }

  #emitBricks(): void {
    const bricks = this.#pendingChanges.reduce((shown, change) => change(shown), this.#savedBricks)
    this.emit({ bricks: bricks.filter(this.isIncluded) })
  }

  #scheduleAnnouncement(): void {
    clearTimeout(this.#announceTimer)
    if (this.#pendingChanges.length > 0) return
    if (this.isClosed) this.#announce()
    else this.#announceTimer = setTimeout(() => this.#announce(), this.announceDelayMs)
  }

  #announce(): void {
    clearTimeout(this.#announceTimer)
    this.#announceTimer = undefined
    this.services.events.send('PartsChanged', { by: this })
  }
}

/** Returns a change that replaces the bricks with the same ids, and adds new bricks at the end. */
function upsertBricks(bricks: readonly Brick[]): Change {
  const byId = new Map(bricks.map((brick) => [brick.partId, brick]))
  return (all) => {
    const existingIds = new Set(all.map(({ partId }) => partId))
    return [
      ...all.map((brick) => byId.get(brick.partId) ?? brick),
      ...bricks.filter(({ partId }) => !existingIds.has(partId)),
    ]
  }
}
