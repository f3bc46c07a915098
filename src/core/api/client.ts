import { shownLanguage } from '../../l10n'
import { uploading } from '../../platform/upload'
import type { AppConfig } from '../settings/app-config'
import { type Session, tokenRefusals } from '../session/session'
import { wait } from '../wait'
import { type Api, ApiError, type RequestOptions } from './api'
import { failureOf, refusalOf } from './failure'
import { addressOf, type KeptAnswers, type PartsChanges } from './kept-answers'
import type { Operation } from './operation'

interface Answer<Data> {
  readonly data?: Data | null
  readonly errors?: readonly { message: string; extensions?: { code?: string } }[]
  /** `parts`: which of the user's bricks it knows of. */
  readonly extensions?: { readonly parts?: PartsChanges }
}

/** What was asked, and is or was on its way while the last answer had to do. */
interface LateAnswer {
  readonly data: Promise<unknown>
  /** How often the user had changed something before it was asked. */
  readonly changes: number
}

/** In milliseconds: so long an answer is waited for when the last one would do. */
const patience = { usual: 3000, away: 500 }

/** The GraphQL client. Every request carries the user's token, the language, and what the app says about itself. */
export class ApiClient implements Api {
  /** Called after each request: was the server reached? */
  onReached: (reached: boolean) => void = () => {}
  /** Called with each question. What it gives hears the server's answer, never one that was kept. */
  onAsked: () => (answer: unknown) => void = () => () => {}
  #isLost = false
  /** The server is lost, or the last answer had to do. */
  #isSlow = false
  /** Told when the server is back. */
  readonly #waiting = new Set<() => void>()
  /** By the address of the question. */
  readonly #late = new Map<string, LateAnswer>()
  /** Counts what the user changes, once when it is sent and once when it is done. */
  #changes = 0

  constructor(
    private readonly config: Pick<AppConfig, 'server' | 'version' | 'clientBundle' | 'timeZone'>,
    private readonly session: Pick<Session, 'authorized' | 'uid'>,
    private readonly answers: Pick<KeptAnswers, 'read' | 'keep' | 'heardOfParts' | 'changed'>,
    private readonly fetch: typeof globalThis.fetch = globalThis.fetch.bind(globalThis),
  ) {}

  async request<Data, Variables>(
    operation: Operation<Data, Variables>,
    variables: Variables,
    options: RequestOptions<Data> = {},
  ): Promise<Data> {
    const { uid } = this.session
    const { whenOld, isForAnyParts = false } = options
    if (whenOld === undefined || !uid) return (await this.#ask(operation, variables, options)).data

    const question = {
      uid,
      language: shownLanguage(),
      name: operation.name,
      text: operation.text,
      variables,
      isForAnyParts,
      askedAt: Date.now(),
    }
    const address = addressOf(question)
    const late = this.#late.get(address)
    if (late?.changes === this.#changes) return late.data as Promise<Data>

    const changes = this.#changes
    const coming = this.#ask(operation, variables, options)
    const data = coming.then((answer) => answer.data)
    coming.then(
      (answer) => this.#isStill(uid) && void this.answers.keep(question, answer.data, answer.parts),
      () => undefined,
    )
    if (!whenOld) return data
    const hasCome = data.then(() => true, isAnswered)
    if (await Promise.race([hasCome, wait(patience[this.#isSlow ? 'away' : 'usual'])])) return data
    const kept = await this.answers.read(question)
    if (!kept || !this.#isStill(uid)) return data
    this.#isSlow = true
    whenOld(this.#comesLate(hasCome, address, { data, changes }))
    return kept as Data
  }

  /** Resolved when it pays to ask again. Who does so at once is given the answer that has come late. */
  #comesLate(hasCome: Promise<boolean>, address: string, answer: LateAnswer): Promise<void> {
    return new Promise((resolve) => {
      this.#waiting.add(resolve)
      void hasCome.then((isIt) => {
        // The server may be back already.
        if (!isIt && this.#isLost) return
        if (isIt) {
          this.#late.set(address, answer)
          setTimeout(() => this.#late.delete(address))
        }
        this.#waiting.delete(resolve)
        resolve()
      })
    })
  }

  /** Another user may have come meanwhile. */
  #isStill(uid: string | undefined): uid is string {
    return uid !== undefined && uid === this.session.uid
  }

  async #ask<Data, Variables>(
    operation: Operation<Data, Variables>,
    variables: Variables,
    options: RequestOptions<Data>,
  ): Promise<{ readonly data: Data; readonly parts: PartsChanges }> {
    const timeout = AbortSignal.timeout(options.timeout ?? (options.photo ? 120_000 : 60_000))
    const signal = options.signal ? AbortSignal.any([options.signal, timeout]) : timeout
    const text = JSON.stringify({ operationName: operation.name, query: operation.text, variables })
    const isChange = operation.text.startsWith('mutation')
    const message = {
      headers: { 'Accept-Language': shownLanguage() },
      body: options.photo ? toForm(text, options.photo) : text,
      signal,
      // What the user has just changed arrives even when the page is closed now. Browsers do so for small things only.
      keepalive: isChange && !options.photo && text.length < 8000,
    }
    const hear = this.onAsked()
    const { uid } = this.session
    if (isChange) this.#changes++
    try {
      const answer = await this.session.authorized(
        (token) => this.#send<Data>(message, token, options.onSent),
        ({ errors = [] }) => errors.some(({ extensions }) => tokenRefusals.includes(extensions?.code ?? '')),
      )
      const parts = answer.extensions?.parts ?? {}
      if (this.#isStill(uid)) this.answers.heardOfParts(uid, parts)
      this.#reached(true)
      hear(answer.data)
      const data = dataOf(answer)
      const changed = options.changed?.(data)
      if (changed && this.#isStill(uid)) this.answers.changed(uid, changed)
      return { data, parts }
    } catch (error) {
      const failure = failureOf(error)
      if (!isAnswered(failure)) this.#reached(false)
      throw failure
    } finally {
      if (isChange) this.#changes++
    }
  }

  #reached(isIt: boolean): void {
    const isBack = isIt && this.#isLost
    this.#isLost = this.#isSlow = !isIt
    this.onReached(isIt)
    // While it is only slow, each question waits for its own answer.
    if (!isBack) return
    for (const tell of this.#waiting) tell()
    this.#waiting.clear()
  }

  async #send<Data>(
    message: RequestInit,
    token: string,
    onSent: RequestOptions['onSent'],
  ): Promise<Answer<Data>> {
    const send = onSent ? uploading(onSent) : this.fetch
    const response = await send(`${this.config.server}/graphql`, {
      ...message,
      method: 'POST',
      headers: {
        ...message.headers,
        ...(typeof message.body === 'string' && { 'Content-Type': 'application/json' }),
        Authorization: `Bearer ${token}`,
        'Client-OS': 'Android',
        'Client-Version': this.config.version,
        'Client-Bundle': this.config.clientBundle,
        'Client-Timezone': this.config.timeZone,
        'Client-App': 'Stavlin',
      },
    })
    // A refused operation comes with status 400 or 500 and its errors in an ordinary answer.
    if (response.headers.get('Content-Type')?.includes('json')) {
      const answer = (await response.clone().json()) as Answer<Data>
      if (answer.errors || answer.data) return answer
    }
    throw await refusalOf(response)
  }
}

/** Also a refusal is an answer. */
function isAnswered(failure: unknown): boolean {
  return !(failure instanceof ApiError && (failure.kind === 'offline' || failure.kind === 'timeout'))
}

function toForm(operation: string, photo: Blob): FormData {
  const form = new FormData()
  form.append('operation', operation)
  form.append('photo', photo)
  return form
}

function dataOf<Data>({ data, errors }: Answer<Data>): Data {
  const error = errors?.[0]
  if (error) throw new ApiError(error.message, 'refused', error.extensions?.code)
  if (!data) throw new ApiError('The answer is empty', 'refused')
  return data
}
