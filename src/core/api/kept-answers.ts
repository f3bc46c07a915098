import type { Operation } from './operation'

const place = 'answers'
/** One is a few ten kilobytes large. */
const most = 300

interface KeptAnswer {
  /** An app that asks for something else than the one before would not understand it. */
  readonly query: string
  readonly data: unknown
}

/**
 * What the server said last, for the time when it is away. Each user has answers of their own; those of the one before
 * go when the next one's come.
 */
export class KeptAnswers {
  #owner = ''
  #count = 0
  #handingOver = Promise.resolve()

  async read<Data, Variables>(
    uid: string,
    { name, text }: Operation<Data, Variables>,
    variables: Variables,
  ): Promise<Data | undefined> {
    try {
      const found = await (await caches.open(place)).match(address(uid, name, variables))
      const kept = (await found?.json()) as KeptAnswer | undefined
      return kept?.query === text ? (kept.data as Data) : undefined
    } catch {
      // A browser that keeps nothing.
      return undefined
    }
  }

  async keep<Data, Variables>(
    uid: string,
    { name, text }: Operation<Data, Variables>,
    variables: Variables,
    data: Data,
  ): Promise<void> {
    if (!('caches' in globalThis)) return
    await this.#handingOver
    try {
      const answers = await caches.open(place)
      const answer: KeptAnswer = { query: text, data }
      await answers.put(address(uid, name, variables), Response.json(answer))
      // Not each time: it takes longer than keeping one.
      if (uid !== this.#owner || ++this.#count % 20 === 0) await removeOld(answers, uid)
      this.#owner = uid
    } catch (error) {
      console.warn('An answer could not be kept:', error)
    }
  }

  /** All that was said to one user holds for another from now on. */
  handOver(from: string, to: string): void {
    // A browser that keeps nothing has nothing to hand over.
    this.#handingOver = move(from, to).catch(() => undefined)
  }
}

async function move(from: string, to: string): Promise<void> {
  const answers = await caches.open(place)
  for (const { url } of await answers.keys()) {
    const [path, question] = url.slice(new URL(url).origin.length).split(address(from, ''))
    const answer = path === '' && (await answers.match(url))
    if (answer) await answers.put(address(to, question!), answer)
  }
}

/** The oldest come first: an answer that is kept anew goes to the end. */
async function removeOld(answers: Cache, uid: string): Promise<void> {
  const all = await answers.keys()
  const own = all.filter(({ url }) => new URL(url).pathname.startsWith(address(uid, '')))
  const old = own.slice(0, -most)
  for (const request of all)
    if (!own.includes(request) || old.includes(request)) await answers.delete(request)
}

function address(uid: string, name: string, variables?: unknown): string {
  const path = `/${place}/${encodeURIComponent(uid)}/${name}`
  return variables ? `${path}?${encodeURIComponent(JSON.stringify(variables))}` : path
}
