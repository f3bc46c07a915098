import { createSerialQueue } from '../../../core/serial-queue'
import type { PilePart } from '../../../core/models/pile-part'
import type { PickServices } from '../../../core/services'
import { StateHolder } from '../../../core/state-holder'
import { addPilePartBox, deletePilePart, type PartChange, updatePileParts } from '../api'

interface PilePartsState {
  /** As the user has put them right, saved or not yet. */
  readonly parts: readonly PilePart[]
  /** Bricks in new boxes that are still being named, by id. */
  readonly recognising: ReadonlySet<string>
}

type Change = (parts: readonly PilePart[]) => readonly PilePart[]

declare module '../../../core/events' {
  interface AppEvents {
    /** The server has taken a change of some bricks; whoever shows them makes it too. */
    PilePartsSaved: { readonly by: PileParts; readonly change: Change }
  }
}

/**
 * Bricks that are put right. A change shows at once and is saved in its turn, also when the page has closed meanwhile.
 * One that can't be saved is taken back, whatever was changed since.
 */
export class PileParts extends StateHolder<PilePartsState> {
  #savedParts: readonly PilePart[] = []
  #pendingChanges: readonly Change[] = []
  readonly #enqueue = createSerialQueue()
  #resolveFlush = () => {}
  #flushed = this.#createFlushPromise()
  #partsById: { readonly parts: readonly PilePart[]; readonly map: ReadonlyMap<string, PilePart> } | undefined
  #announceTimer: ReturnType<typeof setTimeout> | undefined

  /**
   * `belongs`: what the page shows, such as the bricks of one scan. One that is changed into something else leaves it.
   * `pause`: other screens hear of the bricks when the page closes, or once the user has paused for so many milliseconds.
   */
  constructor(
    private readonly services: PickServices<'api' | 'events'>,
    private readonly isIncluded: (part: PilePart) => boolean,
    private readonly announceDelayMs = 1000,
  ) {
    super({ parts: [], recognising: new Set() })
    this.onClose(() => this.#announceTimer && this.#announce())
    this.onClose(
      services.events.on('PilePartsSaved', ({ by, change }) => {
        if (by !== this) this.partsLoaded(change(this.#savedParts))
      }),
    )
  }

  /** A brick as it is by now; undefined once it has left. */
  currentPart({ partId }: PilePart): PilePart | undefined {
    const { parts } = this.state
    if (this.#partsById?.parts !== parts)
      this.#partsById = { parts, map: new Map(parts.map((part) => [part.partId, part])) }
    return this.#partsById.map.get(partId)
  }

  /** What the server has; changes that are still on their way to it stay. */
  partsLoaded(parts: readonly PilePart[]): void {
    this.#savedParts = parts
    this.#emitParts()
  }

  /** Others are gone, with the pocket that they lay in. */
  retainParts(isPresent: (part: PilePart) => boolean): void {
    this.partsLoaded(this.#savedParts.filter(isPresent))
  }

  /** Changes some bricks of one scan. Like the others below, it throws when that could not be saved. */
  partsChanged(parts: readonly PilePart[], change: PartChange): Promise<void> {
    const ids = new Set(parts.map(({ partId }) => partId))
    return this.#applyOptimistically(
      (all) => all.map((part) => (ids.has(part.partId) ? { ...part, ...change } : part)),
      async () => {
        const updatedParts = await updatePileParts(this.services.api, parts, change)
        // Another phone may have deleted some.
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

  /** A new box, or a brick whose box was moved: the server looks at what is in it. */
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

  /** To be called when the user leaves, even if only for a while: the app may be closed for good then. */
  flush(): void {
    this.#resolveFlush()
    this.#flushed = this.#createFlushPromise()
  }

  /** Gives the bricks once everything has been saved or taken back. */
  async whenSaved(): Promise<readonly PilePart[]> {
    while (this.#pendingChanges.length > 0) await this.#enqueue(async () => {})
    return this.#savedParts
  }

  async #applyOptimistically(change: Change, save: () => Promise<Change>): Promise<void> {
    this.#pendingChanges = [...this.#pendingChanges, change]
    this.#emitParts()
    try {
      const savedChange = await this.#enqueue(save, this.#flushed)
      this.#savedParts = savedChange(this.#savedParts)
      this.services.events.send('PilePartsSaved', { by: this, change: savedChange })
    } finally {
      this.#pendingChanges = this.#pendingChanges.filter((other) => other !== change)
      this.#emitParts()
      this.#scheduleAnnouncement()
    }
  }

  #createFlushPromise(): Promise<void> {
    return new Promise((resolve) => (this.#resolveFlush = resolve))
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

/** Puts bricks in the place of those with the same ids; new ones come last. */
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
