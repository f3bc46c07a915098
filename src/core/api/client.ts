import { shownLanguage } from '../../l10n'
import { uploading } from '../../platform/upload'
import type { AppConfig } from '../settings/app-config'
import { type Session, tokenRefusals } from '../session/session'
import { wait } from '../wait'
import { type Api, ApiError, type RequestOptions } from './api'
import { failureOf, refusalOf } from './failure'
import type { KeptAnswers } from './kept-answers'
import type { Operation } from './operation'

interface Answer<Data> {
  readonly data?: Data | null
  readonly errors?: readonly { message: string; extensions?: { code?: string } }[]
}

/** In milliseconds: so long an answer is waited for when the last one would do. */
const patience = { usual: 3000, away: 500 }

/** The GraphQL client. Every request carries the user's token, the language, and what the app says about itself. */
export class ApiClient implements Api {
  /** Called after each request: was the server reached? */
  onReached: (reached: boolean) => void = () => {}
  /** Called with each question. What it gives hears the server's answer, never one that was kept. */
  onAsked: () => (answer: unknown) => void = () => () => {}
  #isAway = false
  /** Told when the server is back. */
  readonly #waiting: (() => void)[] = []

  constructor(
    private readonly config: Pick<AppConfig, 'server' | 'version' | 'clientBundle' | 'timeZone'>,
    private readonly session: Pick<Session, 'authorized' | 'uid'>,
    private readonly answers: Pick<KeptAnswers, 'read' | 'keep'>,
    private readonly fetch: typeof globalThis.fetch = globalThis.fetch.bind(globalThis),
  ) {}

  async request<Data, Variables>(
    operation: Operation<Data, Variables>,
    variables: Variables,
    options: RequestOptions = {},
  ): Promise<Data> {
    const { uid } = this.session
    const answer = this.#ask(operation, variables, options)
    const { whenOld } = options
    if (whenOld === undefined || !uid) return answer
    // Another user may have come meanwhile.
    const isSameUser = () => uid === this.session.uid
    answer.then(
      (data) => isSameUser() && void this.answers.keep(uid, operation, variables, data),
      () => undefined,
    )
    if (!whenOld) return answer
    const hasCome = answer.then(() => true, isAnswered)
    if (await Promise.race([hasCome, wait(patience[this.#isAway ? 'away' : 'usual'])])) return answer
    const kept = await this.answers.read(uid, operation, variables)
    if (!kept || !isSameUser()) return answer
    this.#isAway = true
    whenOld(
      new Promise((resolve) => {
        this.#waiting.push(resolve)
        // It may have come in this moment.
        void hasCome.then((isIt) => isIt && resolve())
      }),
    )
    return kept
  }

  async #ask<Data, Variables>(
    operation: Operation<Data, Variables>,
    variables: Variables,
    options: RequestOptions,
  ): Promise<Data> {
    const timeout = AbortSignal.timeout(options.timeout ?? (options.photo ? 120_000 : 60_000))
    const signal = options.signal ? AbortSignal.any([options.signal, timeout]) : timeout
    const text = JSON.stringify({ operationName: operation.name, query: operation.text, variables })
    const message = {
      body: options.photo ? toForm(text, options.photo) : text,
      signal,
      // What the user has just changed arrives even when the page is closed now. Browsers do so for small things only.
      keepalive: operation.text.startsWith('mutation') && !options.photo && text.length < 8000,
    }
    const hear = this.onAsked()
    try {
      const answer = await this.session.authorized(
        (token) => this.#send<Data>(message, token, options.onSent),
        ({ errors = [] }) => errors.some(({ extensions }) => tokenRefusals.includes(extensions?.code ?? '')),
      )
      this.#reached(true)
      hear(answer.data)
      return dataOf(answer)
    } catch (error) {
      const failure = failureOf(error)
      if (!isAnswered(failure)) this.#reached(false)
      throw failure
    }
  }

  #reached(isIt: boolean): void {
    this.#isAway = !isIt
    this.onReached(isIt)
    if (isIt) for (const tell of this.#waiting.splice(0)) tell()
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
        ...(typeof message.body === 'string' && { 'Content-Type': 'application/json' }),
        Authorization: `Bearer ${token}`,
        'Accept-Language': shownLanguage(),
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
