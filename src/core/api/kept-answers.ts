import type { Preference, Preferences } from '../storage/preferences'
import type { Operation } from './operation'

const place = 'answers'
/** One is a few ten kilobytes large. */
const most = 300

/** When the user's bricks have last changed, by where they lie. The server's numbers: they only rise. */
export type PartsChanges = Readonly<Record<string, number>>

/** A question, and all that its answer depends on. */
export interface Question extends Pick<Operation<never, never>, 'name' | 'text'> {
  readonly uid: string
  readonly language: string
  readonly variables: unknown
  /** Its answer is the same whatever bricks the user has. */
  readonly isForAnyParts: boolean
  /** In milliseconds since 1970. */
  readonly askedAt: number
}

/** Fields as answers have them, of the thing with this id. */
export interface ChangedThing {
  readonly id: string
  /** Lists no longer have it, nor the posts of somebody; their ideas stay, but name nobody any more. */
  readonly is_hidden?: true
  readonly [field: string]: unknown
}

/** As answers hold it, some in a `node`. */
interface Thing extends Partial<ChangedThing> {
  readonly node?: Thing
  readonly author?: Thing | null
}

const isHidden = (thing: Thing | null) => thing?.is_hidden ?? thing?.author?.is_hidden

interface KeptAnswer {
  /** An app that asks for something else than the one before would not understand it. */
  readonly query: string
  readonly data: unknown
  readonly parts: PartsChanges
  readonly askedAt: number
}

/** What has been heard since, whatever it was an answer to. */
interface News {
  readonly uid: string
  readonly parts: PartsChanges
  /** What the user has changed of single things, by their id. */
  readonly things: Readonly<Record<string, { readonly at: number; readonly now: object }>>
}

const newsPreference: Preference<News | null> = {
  key: 'newsSinceAnswers',
  fallback: null,
  accepts: (stored): stored is News => typeof stored === 'object' && stored !== null && 'things' in stored,
}
const mostThings = 100

/**
 * What the server said last, for the time when it is away. An answer is given only while all that it depends on is as
 * it was: the user, the language and, unless it says nothing of them, their bricks. Those of the user before go when
 * the next one's come.
 */
export class KeptAnswers {
  #owner = ''
  #count = 0

  constructor(private readonly preferences: Preferences) {}

  async read(question: Question): Promise<unknown> {
    try {
      const found = await (await caches.open(place)).match(addressOf(question))
      const kept = (await found?.json()) as KeptAnswer | undefined
      if (kept?.query !== question.text || !this.#holds(question, kept.parts)) return undefined
      return this.#withChanges(question.uid, kept)
    } catch {
      // A browser that keeps nothing.
      return undefined
    }
  }

  async keep(question: Question, data: unknown, parts: PartsChanges): Promise<void> {
    // One that was given before a change may come after it.
    if (!('caches' in globalThis) || !this.#holds(question, parts)) return
    const { uid, text: query, askedAt } = question
    try {
      const answers = await caches.open(place)
      const answer: KeptAnswer = { query, data, parts, askedAt }
      await answers.put(addressOf(question), new Response(JSON.stringify(answer)))
      // Not each time: it takes longer than keeping one.
      if (uid !== this.#owner || ++this.#count % 20 === 0) await removeOld(answers, uid)
      this.#owner = uid
    } catch (error) {
      console.warn('An answer could not be kept:', error)
    }
  }

  /** To be called with every answer: another phone may have changed the bricks. */
  heardOfParts(uid: string, parts: PartsChanges): void {
    const { parts: known, things } = this.#newsOf(uid)
    const newer = Object.entries(parts).filter(([source, number]) => number > (known[source] ?? 0))
    if (newer.length)
      this.preferences.set(newsPreference, {
        uid,
        parts: { ...known, ...Object.fromEntries(newer) },
        things,
      })
  }

  /** The user has changed a thing: older answers are given with what holds of it now. */
  changed(uid: string, { id, ...now }: ChangedThing): void {
    const { parts, things } = this.#newsOf(uid)
    const others = Object.entries(things).filter(([other]) => other !== id)
    const change = { at: Date.now(), now: { ...things[id]?.now, ...now } }
    this.preferences.set(newsPreference, {
      uid,
      parts,
      things: Object.fromEntries([...others.slice(1 - mostThings), [id, change]]),
    })
  }

  /** The phone belongs to another user: all that was said holds, but of their bricks nothing is known yet. */
  forgetParts(uid: string): void {
    this.preferences.set(newsPreference, { ...this.#newsOf(uid), parts: {} })
  }

  #newsOf(uid: string): News {
    const news = this.preferences.get(newsPreference)
    return news?.uid === uid ? news : { uid, parts: {}, things: {} }
  }

  #holds({ uid, variables, isForAnyParts }: Question, parts: PartsChanges): boolean {
    if (isForAnyParts) return true
    const now = this.#newsOf(uid).parts
    const { data_source: source } = variables as { readonly data_source?: string }
    const sources = source ? [source] : Object.keys({ ...now, ...parts })
    return sources.every((name) => parts[name] === now[name])
  }

  #withChanges(uid: string, { data, askedAt }: KeptAnswer): unknown {
    const { things } = this.#newsOf(uid)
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

/** The oldest come first: an answer that is kept anew goes to the end. */
async function removeOld(answers: Cache, uid: string): Promise<void> {
  const all = await answers.keys()
  const own = all.filter(({ url }) => new URL(url).pathname.startsWith(folderOf(uid)))
  const old = own.slice(0, -most)
  for (const request of all)
    if (!own.includes(request) || old.includes(request)) await answers.delete(request)
}

const folderOf = (uid: string) => `/${place}/${encodeURIComponent(uid)}/`

export function addressOf({ uid, language, name, variables }: Question): string {
  return `${folderOf(uid)}${language}/${name}?${encodeURIComponent(JSON.stringify(variables))}`
}
