import type { Preference, Preferences } from '../storage/preferences'
import type { Operation } from './operation'

const cacheName = 'answers'
/** Maximum number of cached responses. Each takes a few dozen kilobytes. */
const maxEntries = 300

/** Versions of the user's bricks by source: pile, pockets, sets. The server only ever increases them. */
export type PartsVersions = Readonly<Record<string, number>>

/** A query, with everything that decides whether its cached response is valid. */
export interface CacheableRequest extends Pick<Operation<never, never>, 'name' | 'text'> {
  readonly uid: string
  readonly language: string
  readonly variables: unknown
  /** Whether the response stays valid when the user's bricks change. */
  readonly isIndependentOfParts: boolean
  /** Unix time in milliseconds. */
  readonly askedAt: number
}

/** The changed fields of an object, named as in responses. */
export interface EntityPatch {
  readonly id: string
  /** Removes the object from cached lists; for a user also their posts, and their name from their ideas. */
  readonly is_hidden?: true
  readonly [field: string]: unknown
}

/** An object in a response. The edges of a list wrap theirs in `node`. */
interface Thing extends Partial<EntityPatch> {
  readonly node?: Thing
  readonly author?: Thing | null
}

const isHidden = (thing: Thing | null) => thing?.is_hidden ?? thing?.author?.is_hidden

interface CachedResponse {
  /** Query text. After an app update, a response to the old query may lack fields. */
  readonly query: string
  readonly data: unknown
  readonly parts: PartsVersions
  readonly askedAt: number
}

/** Changes since the responses were cached, learnt from newer responses and the user's own actions. */
interface RecentChanges {
  readonly uid: string
  readonly parts: PartsVersions
  /** The user's changes to single objects, by object id. */
  readonly things: Readonly<Record<string, { readonly at: number; readonly now: object }>>
}

const recentChangesPreference: Preference<RecentChanges | null> = {
  key: 'newsSinceAnswers',
  fallback: null,
  accepts: (stored): stored is RecentChanges =>
    typeof stored === 'object' && stored !== null && 'things' in stored,
}
const maxPatches = 100

/**
 * Caches responses for times when the server is unreachable or slow. A cached response is valid only while
 * the user, the language and, unless `isIndependentOfParts`, the user's bricks are unchanged. Storing the first
 * response for a new user deletes those of the previous user.
 */
export class ResponseCache {
  #owner = ''
  #count = 0

  constructor(private readonly preferences: Preferences) {}

  async read(question: CacheableRequest): Promise<unknown> {
    try {
      const found = await (await caches.open(cacheName)).match(cacheKeyOf(question))
      const cached = (await found?.json()) as CachedResponse | undefined
      if (cached?.query !== question.text || !this.#isValid(question, cached.parts)) return undefined
      return this.#withChanges(question.uid, cached)
    } catch {
      // The browser may have no cache storage.
      return undefined
    }
  }

  async write(question: CacheableRequest, data: unknown, parts: PartsVersions): Promise<void> {
    // A response that was pending while the bricks changed may already be stale.
    if (!('caches' in globalThis) || !this.#isValid(question, parts)) return
    const { uid, text: query, askedAt } = question
    try {
      const answers = await caches.open(cacheName)
      const answer: CachedResponse = { query, data, parts, askedAt }
      await answers.put(cacheKeyOf(question), new Response(JSON.stringify(answer)))
      // Cleaning up takes longer than storing a response, so it doesn't run every time.
      if (uid !== this.#owner || ++this.#count % 20 === 0) await removeOld(answers, uid)
      this.#owner = uid
    } catch (error) {
      console.warn('An answer could not be kept:', error)
    }
  }

  /** Call this with every response: another phone may have changed the bricks. */
  updatePartsVersions(uid: string, parts: PartsVersions): void {
    const { parts: known, things } = this.#recentChangesOf(uid)
    const newer = Object.entries(parts).filter(([source, number]) => number > (known[source] ?? 0))
    if (newer.length)
      this.preferences.set(recentChangesPreference, {
        uid,
        parts: { ...known, ...Object.fromEntries(newer) },
        things,
      })
  }

  /** Records a change by the user, which `read` then applies to older cached responses. */
  patch(uid: string, { id, ...now }: EntityPatch): void {
    const { parts, things } = this.#recentChangesOf(uid)
    const others = Object.entries(things).filter(([other]) => other !== id)
    const change = { at: Date.now(), now: { ...things[id]?.now, ...now } }
    this.preferences.set(recentChangesPreference, {
      uid,
      parts,
      things: Object.fromEntries([...others.slice(1 - maxPatches), [id, change]]),
    })
  }

  /** Called when the user changes. Cached responses that depend on the bricks become invalid. */
  resetPartsVersions(uid: string): void {
    this.preferences.set(recentChangesPreference, { ...this.#recentChangesOf(uid), parts: {} })
  }

  #recentChangesOf(uid: string): RecentChanges {
    const news = this.preferences.get(recentChangesPreference)
    return news?.uid === uid ? news : { uid, parts: {}, things: {} }
  }

  #isValid({ uid, variables, isIndependentOfParts }: CacheableRequest, parts: PartsVersions): boolean {
    if (isIndependentOfParts) return true
    const now = this.#recentChangesOf(uid).parts
    const { data_source: source } = variables as { readonly data_source?: string }
    const sources = source ? [source] : Object.keys({ ...now, ...parts })
    return sources.every((name) => parts[name] === now[name])
  }

  #withChanges(uid: string, { data, askedAt }: CachedResponse): unknown {
    const { things } = this.#recentChangesOf(uid)
    const later = new Map(Object.entries(things).filter(([, { at }]) => at >= askedAt))
    if (!later.size) return data
    return JSON.parse(JSON.stringify(data), (key, value: Thing | null) => {
      if (Array.isArray(value)) return value.filter((thing: Thing | null) => !isHidden(thing?.node ?? thing))
      const change = later.get(value?.id ?? '')
      if (!change) return value
      return key === 'user' && 'is_hidden' in change.now ? null : { ...value, ...change.now }
    })
  }
}

/** `keys()` starts with the oldest response, because storing a response again moves it to the end. */
async function removeOld(answers: Cache, uid: string): Promise<void> {
  const all = await answers.keys()
  const own = all.filter(({ url }) => new URL(url).pathname.startsWith(folderOf(uid)))
  const old = own.slice(0, -maxEntries)
  for (const request of all)
    if (!own.includes(request) || old.includes(request)) await answers.delete(request)
}

const folderOf = (uid: string) => `/${cacheName}/${encodeURIComponent(uid)}/`

export function cacheKeyOf({ uid, language, name, variables }: CacheableRequest): string {
  return `${folderOf(uid)}${language}/${name}?${encodeURIComponent(JSON.stringify(variables))}`
}
