import { ApiError } from '../../../core/api/api'
import { AppEventBus } from '../../../core/events'
import { memoryStorage, Preferences } from '../../../core/storage/preferences'
import type { OfflineInstructions } from '../api'
import { IdeaProgressService } from './idea-progress-service'
import type { UserIdeasProgress } from './records'
import { type BuildingStore, prependInstructions } from './store'

/** A phone whose memory works as that of a browser does: what is kept shares nothing with what was given. */
export class InMemoryStore implements BuildingStore {
  readonly progress = new Map<string, UserIdeasProgress>()
  readonly instructions = new Map<string, readonly OfflineInstructions[]>()

  async readProgress(userId: string) {
    return structuredClone(this.progress.get(userId))
  }

  async updateProgress(
    userId: string,
    change: (stored: UserIdeasProgress | undefined) => UserIdeasProgress,
  ): Promise<void> {
    this.progress.set(userId, structuredClone(change(structuredClone(this.progress.get(userId)))))
  }

  async readInstructions(userId: string) {
    return structuredClone(this.instructions.get(userId) ?? [])
  }

  async saveInstructions(userId: string, build: OfflineInstructions): Promise<void> {
    this.instructions.set(
      userId,
      structuredClone(prependInstructions(await this.readInstructions(userId), build)),
    )
  }
}

type Answers = Record<string, (variables: Record<string, unknown>) => unknown>

/** A phone and a server that can be away. Each operation is answered by its name. */
export function createTestClient(
  answers: Answers,
  store = new InMemoryStore(),
  preferences = new Preferences(memoryStorage()),
) {
  const server = { isAway: false, asked: [] as [name: string, variables: object][] }
  const api = {
    async request({ name }: { name: string }, variables: Record<string, unknown>) {
      if (server.isAway) throw new ApiError('Away', 'offline')
      server.asked.push([name, variables])
      const answer = answers[name]
      if (!answer) throw new ApiError(`Nobody answers ${name}`, 'refused')
      return answer(variables)
    },
  }
  const events = new AppEventBus()
  const auth = { state: { userId: 'ann' } }
  const ideaProgress = new IdeaProgressService({ api: api as never, events, preferences, auth }, store)
  const askedFor = (name: string) =>
    server.asked.filter(([asked]) => asked === name).map(([, given]) => given)
  return { server, store, preferences, api: api as never, events, auth, ideaProgress, askedFor }
}
