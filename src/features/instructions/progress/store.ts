import type { DBSchema, IDBPDatabase } from 'idb'
import type { OfflineInstructions } from '../api'
import type { UserIdeasProgress } from './records'

/** Stores building progress and instructions on the phone. */
export interface BuildingStore {
  readProgress(userId: string): Promise<UserIdeasProgress | undefined>
  /** Reads and writes in one transaction, so that two open windows don't overwrite each other's changes. */
  updateProgress(
    userId: string,
    change: (stored: UserIdeasProgress | undefined) => UserIdeasProgress,
  ): Promise<void>
  /** Returns the instructions that were opened last, the newest first, for use offline. */
  readInstructions(userId: string): Promise<readonly OfflineInstructions[]>
  saveInstructions(userId: string, instructions: OfflineInstructions): Promise<void>
}

/** Object stores of the browser's database. Renaming one would lose what phones have saved in it. */
interface BuildingData extends DBSchema {
  idea_progress_box: { key: string; value: UserIdeasProgress }
  last_build: { key: string; value: readonly OfflineInstructions[] }
}

const maxCachedInstructions = 5

/** Puts instructions at the start of the list. If it gets too long, the oldest ones are removed. */
export function prependInstructions(
  allInstructions: readonly OfflineInstructions[],
  instructions: OfflineInstructions,
): readonly OfflineInstructions[] {
  return [instructions, ...allInstructions.filter(({ idea }) => idea.id !== instructions.idea.id)].slice(
    0,
    maxCachedInstructions,
  )
}

const keyOf = (userId: string) => `user_${userId}`

export class IndexedDbBuildingStore implements BuildingStore {
  #database: Promise<IDBPDatabase<BuildingData>> | undefined

  async readProgress(userId: string): Promise<UserIdeasProgress | undefined> {
    return this.#withDatabase((database) => database.get('idea_progress_box', keyOf(userId)))
  }

  async updateProgress(
    userId: string,
    change: (stored: UserIdeasProgress | undefined) => UserIdeasProgress,
  ): Promise<void> {
    await this.#withDatabase(async (database) => {
      const transaction = database.transaction('idea_progress_box', 'readwrite')
      try {
        await transaction.store.put(change(await transaction.store.get(keyOf(userId))), keyOf(userId))
      } catch (error) {
        transaction.abort()
        await transaction.done.catch(() => {})
        throw error
      }
      await transaction.done
    })
  }

  async readInstructions(userId: string): Promise<readonly OfflineInstructions[]> {
    return (await this.#withDatabase((database) => database.get('last_build', keyOf(userId)))) ?? []
  }

  async saveInstructions(userId: string, instructions: OfflineInstructions): Promise<void> {
    const allInstructions = prependInstructions(await this.readInstructions(userId), instructions)
    await this.#withDatabase((database) => database.put('last_build', allInstructions, keyOf(userId)))
  }

  /** If the work fails, repeats it on a new connection: iPhones may lose the old one while the app sleeps. */
  async #withDatabase<Result>(
    work: (database: IDBPDatabase<BuildingData>) => Promise<Result>,
  ): Promise<Result> {
    const opening = this.#open()
    try {
      return await work(await opening)
    } catch {
      if (this.#database === opening) this.#database = undefined
      return work(await this.#open())
    }
  }

  /** Opens the database on first use. If that fails, the next call tries again. */
  #open(): Promise<IDBPDatabase<BuildingData>> {
    const reset = () => {
      this.#database = undefined
    }
    this.#database ??= import('idb')
      .then(({ openDB }) =>
        openDB<BuildingData>('building', 1, {
          upgrade: (database) => {
            database.createObjectStore('idea_progress_box')
            database.createObjectStore('last_build')
          },
          terminated: reset,
        }),
      )
      .catch((error: unknown) => {
        reset()
        throw error
      })
    return this.#database
  }
}
