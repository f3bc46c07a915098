import type { Preference, Preferences } from '../storage/preferences'
import type { Operation } from './operation'

const cacheName = 'answers'
/** Maximum number of cached responses. Each takes a few dozen kilobytes. */
const maxEntries = 300

/**
 * Version of the user's bricks by source: quick-play scan, pockets, sets. It increases with every change
 * there.
 */
export type PartsVersions = Readonly<Record<string, number>>

/** A query, with everything that decides whether its cached response is valid. */
export interface CacheableRequest extends Pick<Operation<never, never>, 'name' | 'text'> {
  readonly uid: string
  readonly language: string
  readonly variables: unknown
  /** Whether the response stays valid when the user's bricks change. */
  readonly isIndependentOfParts: boolean
  readonly dependsOnSource?: string
  /** Unix time when the request was sent, in milliseconds. */
  readonly sentAt: number
}

/** The changed fields of an object, named as in responses. */
export interface EntityPatch {
  readonly id: string
  /**
   * Removes the object from cached lists. If it is a user, their posts are removed too, and their name
   * disappears from ideas.
   */
  readonly is_hidden?: true
  readonly [field: string]: unknown
}

/** An object in a response. In lists, each object is the `node` of an edge. */
interface Entity extends Partial<EntityPatch> {
  readonly node?: Entity
  readonly author?: Entity | null
}

const isHidden = (entity: Entity | null) => entity?.is_hidden ?? entity?.author?.is_hidden

interface CachedResponse {
  /**
   * Text of the query. After an update, the app may send a different query, which this response doesn't fit.
   */
  readonly query: string
  readonly data: unknown
  readonly parts: PartsVersions
  readonly askedAt: number
}

/** Changes since the responses were cached, known from newer responses and the user's own actions. */
interface RecentChanges {
  readonly uid: string
  readonly parts: PartsVersions
  /**
   * Time when the app switched to this user, or noticed that the operator has restored a backup. Responses
   * from before that may contain other bricks.
   */
  readonly userSince?: number
  /** Fields that the user has changed, by object id. `at`: time of the last change, `now`: the new values. */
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
 * the user, the language and, unless `isIndependentOfParts`, the user's bricks are unchanged.
 */
export class ResponseCache {
  #lastUid = ''
  #writeCount = 0
  /** When the versions of the user's bricks were last updated. */
  #partsUpdatedAt = 0

  constructor(private readonly preferences: Preferences) {}

  async read(request: CacheableRequest): Promise<unknown> {
    try {
      const match = await (await caches.open(cacheName)).match(cacheKeyOf(request))
      const cached = (await match?.json()) as CachedResponse | undefined
      if (cached?.query !== request.text) return undefined
      if (!this.#isValid(request, cached.parts, cached.askedAt)) return undefined
      return this.#applyChanges(request.uid, cached)
    } catch {
      // The browser may have no cache storage.
      return undefined
    }
  }

  async write(request: CacheableRequest, data: unknown, parts: PartsVersions): Promise<void> {
    // The bricks may have changed while the request was pending.
    if (!('caches' in globalThis) || !this.#isValid(request, parts, request.sentAt)) return
    const { uid, text: query, sentAt } = request
    try {
      const cache = await caches.open(cacheName)
      const entry: CachedResponse = { query, data, parts, askedAt: sentAt }
      await cache.put(cacheKeyOf(request), new Response(JSON.stringify(entry)))
      // Evicting old responses takes longer than storing one, so it happens only now and then.
      if (uid !== this.#lastUid || ++this.#writeCount % 20 === 0) await evictOldResponses(cache, uid)
      this.#lastUid = uid
    } catch (error) {
      console.warn('A response could not be cached:', error)
    }
  }

  /**
   * Records the latest versions of the user's bricks, to detect stale cached responses. Call this with every
   * response, because another phone may have changed the bricks. `sentAt`: when the request was sent.
   */
  updatePartsVersions(uid: string, parts: PartsVersions, sentAt: number): void {
    const changes = this.#recentChangesOf(uid)
    // A source that never had bricks has no version, which also counts as older.
    const isOlder = Object.entries(changes.parts).some(([source, version]) => !(parts[source]! >= version))
    const newer = Object.entries(parts).filter(([source, version]) => version > (changes.parts[source] ?? 0))
    if (!isOlder && !newer.length) return
    // If the phone knew newer versions before it sent the request, the operator has restored a backup.
    const isRestored = isOlder && sentAt > this.#partsUpdatedAt
    this.#partsUpdatedAt = Date.now()
    if (isRestored) this.preferences.set(recentChangesPreference, { ...changes, parts, userSince: sentAt })
    else if (newer.length)
      this.preferences.set(recentChangesPreference, {
        ...changes,
        parts: { ...changes.parts, ...Object.fromEntries(newer) },
      })
  }

  /** Records a change by the user, which `read` then applies to older cached responses. */
  patch(uid: string, { id, ...fields }: EntityPatch): void {
    const changes = this.#recentChangesOf(uid)
    const { things } = changes
    const others = Object.entries(things).filter(([otherId]) => otherId !== id)
    const change = { at: Date.now(), now: { ...things[id]?.now, ...fields } }
    this.preferences.set(recentChangesPreference, {
      ...changes,
      things: Object.fromEntries([...others.slice(1 - maxPatches), [id, change]]),
    })
  }

  /**
   * Invalidates the cached responses that depend on the bricks. Called when the app switches to another user.
   */
  resetPartsVersions(uid: string): void {
    const changes = this.#recentChangesOf(uid)
    this.preferences.set(recentChangesPreference, { ...changes, parts: {}, userSince: Date.now() })
  }

  #recentChangesOf(uid: string): RecentChanges {
    const changes = this.preferences.get(recentChangesPreference)
    return changes?.uid === uid ? changes : { uid, parts: {}, things: {} }
  }

  #isValid(
    { uid, variables, isIndependentOfParts, dependsOnSource }: CacheableRequest,
    parts: PartsVersions,
    sentAt: number,
  ): boolean {
    if (isIndependentOfParts) return true
    const { parts: current, userSince = 0 } = this.#recentChangesOf(uid)
    // If the phone's clock was set back since, all newer responses would seem to be older, too.
    if (sentAt < userSince && userSince <= Date.now()) return false
    const { data_source: source = dependsOnSource } = variables as { readonly data_source?: string }
    const sources = source ? [source] : Object.keys({ ...current, ...parts })
    return sources.every((name) => parts[name] === current[name])
  }

  #applyChanges(uid: string, { data, askedAt }: CachedResponse): unknown {
    const { things } = this.#recentChangesOf(uid)
    const newerChanges = new Map(Object.entries(things).filter(([, { at }]) => at >= askedAt))
    if (!newerChanges.size) return data
    // `JSON.parse` calls this function for inner objects first, so the items of a list already have their
    // changes when the list is filtered.
    return JSON.parse(JSON.stringify(data), (key, value: Entity | null) => {
      if (Array.isArray(value)) return value.filter((item: Entity | null) => !isHidden(item?.node ?? item))
      const change = newerChanges.get(value?.id ?? '')
      if (!change) return value
      return key === 'user' && 'is_hidden' in change.now ? null : { ...value, ...change.now }
    })
  }
}

/**
 * Deletes all responses of other users, and the oldest responses of this user. `keys()` returns the oldest
 * ones first.
 */
async function evictOldResponses(cache: Cache, uid: string): Promise<void> {
  const requests = await cache.keys()
  const ofUser = requests.filter(({ url }) => new URL(url).pathname.startsWith(pathPrefixOf(uid)))
  const oldest = ofUser.slice(0, -maxEntries)
  for (const request of requests)
    if (!ofUser.includes(request) || oldest.includes(request)) await cache.delete(request)
}

const pathPrefixOf = (uid: string) => `/${cacheName}/${encodeURIComponent(uid)}/`

export function cacheKeyOf({ uid, language, name, variables }: CacheableRequest): string {
  return `${pathPrefixOf(uid)}${language}/${name}?${encodeURIComponent(JSON.stringify(variables))}`
}
