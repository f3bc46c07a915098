import { ApiError } from '../../../core/api/api'
import { AppEventBus } from '../../../core/events'
import { memoryStorage, Preferences } from '../../../core/storage/preferences'
import type { OfflineInstructions } from '../api'
import { IdeaProgressService } from './idea-progress-service'
import type { UserIdeasProgress } from './records'
import { type BuildingStore, prependInstructions } from './store'

/** In-memory store that copies all values, as a browser's database does. */
export class InMemoryStore implements BuildingStore {
  readonly progress = new Map<string, UserIdeasProgress>()
  readonly instructions = new Map<string, readonly OfflineInstructions[]>()

  fault: 'full' | 'unreadable' | null = null

  async readProgress(userId: string) {
    if (this.fault === 'unreadable') throw new Error('The storage can’t be read')
    return structuredClone(this.progress.get(userId))
  }

  async updateProgress(
    userId: string,
    change: (stored: UserIdeasProgress | undefined) => UserIdeasProgress,
  ): Promise<void> {
    const changed = structuredClone(change(await this.readProgress(userId)))
    if (this.fault) throw new Error('The storage is full')
    this.progress.set(userId, changed)
  }

  async readInstructions(userId: string) {
    return structuredClone(this.instructions.get(userId) ?? [])
  }

  async saveInstructions(userId: string, instructions: OfflineInstructions): Promise<void> {
    this.instructions.set(
      userId,
      structuredClone(prependInstructions(await this.readInstructions(userId), instructions)),
    )
  }
}

type Responses = Record<string, (variables: Record<string, unknown>) => unknown>

/**
 * Creates a client with a fake server. `responses`: a function for each operation name. If `server.isOffline`
 * is true, all requests fail.
 */
export function createTestClient(
  responses: Responses,
  store = new InMemoryStore(),
  preferences = new Preferences(memoryStorage()),
) {
  const server = { isOffline: false, requests: [] as [name: string, variables: object][] }
  const api = {
    async request({ name }: { name: string }, variables: Record<string, unknown>) {
      if (server.isOffline) throw new ApiError('Offline', 'offline')
      server.requests.push([name, variables])
      const respond = responses[name]
      if (!respond) throw new ApiError(`The test has no response for ${name}`, 'refused')
      return respond(variables)
    },
  }
  const events = new AppEventBus()
  const auth = { state: { userId: 'ann' } }
  const ideaProgress = new IdeaProgressService({ api: api as never, events, preferences, auth }, store)
  const requestsOf = (name: string) =>
    server.requests.filter(([requestName]) => requestName === name).map(([, variables]) => variables)
  return { server, store, preferences, api: api as never, events, auth, ideaProgress, requestsOf }
}
