import { createSerialQueue } from '../../../core/serial-queue'
import type { PilePart } from '../../../core/models/pile-part'
import type { PickServices } from '../../../core/services'
import { StateHolder } from '../../../core/state-holder'
import { addPilePartBox, deletePilePart, type PartChange, updatePileParts } from '../api'

interface PilePartsState {
  /** The bricks with all changes of the user, including unsaved ones. */
  readonly parts: readonly PilePart[]
  /** Ids of the bricks in new or moved boxes, until the server has recognised them. */
  readonly recognising: ReadonlySet<string>
}

type Change = (parts: readonly PilePart[]) => readonly PilePart[]

declare module '../../../core/events' {
  interface AppEvents {
    /** A change to some bricks was saved. Other pages with the same bricks apply it too. */
    PilePartsSaved: { readonly by: PileParts; readonly change: Change }
  }
}

/**
 * Bricks that the user can edit. A change is visible immediately and saved in the background, even after the
 * page has closed. If it can't be saved, it is reverted, but later changes stay.
 */
export class PileParts extends StateHolder<PilePartsState> {
  #savedParts: readonly PilePart[] = []
  /**
   * Changes that were saved on other pages before the first response arrived, which may not contain them.
   * Null once it has arrived.
   */
  #changesWhileLoading: Change[] | null = []
  #pendingChanges: readonly Change[] = []
  readonly #enqueue = createSerialQueue()
  #partsById: { readonly parts: readonly PilePart[]; readonly map: ReadonlyMap<string, PilePart> } | undefined
  #announceTimer: ReturnType<typeof setTimeout> | undefined

  /**
   * `isIncluded`: whether a brick belongs on the page, checked again after each change. `announceDelayMs`:
   * time without changes until `PartsChanged` is sent. Closing the page sends it immediately.
   */
  constructor(
    private readonly services: PickServices<'api' | 'events' | 'status'>,
    private readonly isIncluded: (part: PilePart) => boolean,
    private readonly announceDelayMs = 1000,
  ) {
    super({ parts: [], recognising: new Set() })
    this.onClose(() => this.#announceTimer && this.#announce())
    this.onClose(
      services.events.on('PilePartsSaved', ({ by, change }) => {
        if (by === this) return
        this.#changesWhileLoading?.push(change)
        this.#updateSavedParts(change(this.#savedParts))
      }),
    )
  }

  /** Returns the current state of a brick; undefined if the page no longer contains it. */
  currentPart({ partId }: PilePart): PilePart | undefined {
    const { parts } = this.state
    if (this.#partsById?.parts !== parts)
      this.#partsById = { parts, map: new Map(parts.map((part) => [part.partId, part])) }
    return this.#partsById.map.get(partId)
  }

  /** Called with the bricks from the server. Pending changes are applied to them. */
  partsLoaded(parts: readonly PilePart[]): void {
    const changes = this.#changesWhileLoading ?? []
    this.#changesWhileLoading = null
    this.#updateSavedParts(changes.reduce((all, change) => change(all), parts))
  }

  #updateSavedParts(parts: readonly PilePart[]): void {
    this.#savedParts = parts
    this.#emitParts()
  }

  /** Keeps only the bricks whose pocket still exists. */
  retainParts(isPresent: (part: PilePart) => boolean): void {
    this.#updateSavedParts(this.#savedParts.filter(isPresent))
  }

  /**
   * Changes bricks that all belong to the same scan. Like the methods below, it throws if the change can't be
   * saved.
   */
  partsChanged(parts: readonly PilePart[], change: PartChange): Promise<void> {
    const ids = new Set(parts.map(({ partId }) => partId))
    return this.#applyOptimistically(
      (all) => all.map((part) => (ids.has(part.partId) ? { ...part, ...change } : part)),
      async () => {
        const updatedParts = await updatePileParts(this.services.api, parts, change)
        // Bricks that are missing from the response were deleted on another phone, so they disappear here
        // too.
        const isNotDeleted = ({ partId }: PilePart) =>
          !ids.has(partId) || updatedParts.some((part) => part.partId === partId)
        return (all) => upsertParts(updatedParts)(all.filter(isNotDeleted))
      },
    )
  }

  partDeleted(part: PilePart): Promise<void> {
    const removePart: Change = (all) => all.filter(({ partId }) => partId !== part.partId)
    return this.#applyOptimistically(removePart, async () => {
      await deletePilePart(this.services.api, part)
      return removePart
    })
  }

  /** Saves a new or moved box. The server then recognises the brick in it. */
  async saveBox(part: PilePart): Promise<void> {
    const { partId } = part
    this.emit({ recognising: new Set([...this.state.recognising, partId]) })
    try {
      await this.#applyOptimistically(upsertParts([part]), async () =>
        upsertParts([await addPilePartBox(this.services.api, part)]),
      )
    } finally {
      this.emit({ recognising: new Set([...this.state.recognising].filter((id) => id !== partId)) })
    }
  }

  /** Waits for all pending changes, and returns the saved bricks. */
  async whenSaved(): Promise<readonly PilePart[]> {
    while (this.#pendingChanges.length > 0) await this.#enqueue(async () => {})
    return this.#savedParts
  }

  async #applyOptimistically(change: Change, save: () => Promise<Change>): Promise<void> {
    this.#pendingChanges = [...this.#pendingChanges, change]
    this.#emitParts()
    // When the user leaves the app, all queued changes are sent immediately, because the phone may then close
    // the app.
    let unsubscribe = () => {}
    const userLeft = new Promise<void>(
      (resolve) => (unsubscribe = this.services.status.onBackground(resolve)),
    )
    try {
      const savedChange = await this.#enqueue(save, userLeft)
      this.#savedParts = savedChange(this.#savedParts)
      this.services.events.send('PilePartsSaved', { by: this, change: savedChange })
    } finally {
      unsubscribe()
      this.#pendingChanges = this.#pendingChanges.filter((other) => other !== change)
      this.#emitParts()
      this.#scheduleAnnouncement()
    }
  }

  #emitParts(): void {
    const parts = this.#pendingChanges.reduce((shown, change) => change(shown), this.#savedParts)
    this.emit({ parts: parts.filter(this.isIncluded) })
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
    this.services.events.send('PartsChanged', {})
  }
}

/** Returns a change that replaces the bricks with the same ids, and adds new bricks at the end. */
function upsertParts(parts: readonly PilePart[]): Change {
  const byId = new Map(parts.map((part) => [part.partId, part]))
  return (all) => {
    const existingIds = new Set(all.map(({ partId }) => partId))
    return [
      ...all.map((part) => byId.get(part.partId) ?? part),
      ...parts.filter(({ partId }) => !existingIds.has(partId)),
    ]
  }
}
