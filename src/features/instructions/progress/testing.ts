import { ApiError } from '../../../core/api/api'
import { AppEventBus } from '../../../core/events'
import { memoryStorage, Preferences } from '../../../core/storage/preferences'
import type { Build } from '../api'
import { IdeaProgressService } from './idea-progress-service'
import type { UserIdeasProgress } from './records'
import { type BuildingStore, withBuild } from './store'

/** A phone whose memory works as that of a browser does: what is kept shares nothing with what was given. */
export class StoreInMemory implements BuildingStore {
  readonly progress = new Map<string, UserIdeasProgress>()
  readonly builds = new Map<string, readonly Build[]>()

  async readProgress(userId: string) {
    return structuredClone(this.progress.get(userId))
  }

  async changeProgress(
    userId: string,
    change: (stored: UserIdeasProgress | undefined) => UserIdeasProgress,
  ): Promise<void> {
    this.progress.set(userId, structuredClone(change(structuredClone(this.progress.get(userId)))))
  }

  async readBuilds(userId: string) {
    return structuredClone(this.builds.get(userId) ?? [])
  }

  async keepBuild(userId: string, build: Build): Promise<void> {
    this.builds.set(userId, structuredClone(withBuild(await this.readBuilds(userId), build)))
  }
}

type Answers = Record<string, (variables: Record<string, unknown>) => unknown>

/** A phone and a server that can be away. Each operation is answered by its name. */
export function startPhone(
  answers: Answers,
  store = new StoreInMemory(),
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
