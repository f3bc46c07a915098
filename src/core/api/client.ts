import { shownLanguage } from '../../l10n'
import { hasNetwork } from '../../platform/connection'
import { uploading } from '../../platform/upload'
import type { AppConfig } from '../settings/app-config'
import { type Session, tokenRefusals } from '../session/session'
import { wait } from '../wait'
import { type Api, ApiError, isAnswered, type RequestOptions } from './api'
import { failureOf, refusalOf } from './failure'
import type { KeptAnswers, PartsChanges } from './kept-answers'
import type { Operation } from './operation'
import { Patience, type Told } from './patience'

interface Answer<Data> {
  readonly data?: Data | null
  readonly errors?: readonly { message: string; extensions?: { code?: string } }[]
  /** `parts`: the versions of the user's bricks that the response is based on. */
  readonly extensions?: { readonly parts?: PartsChanges }
}

/** Delay before a lost request is retried, in milliseconds. */
const breath = 400

/** The GraphQL client. Adds the user's token, the language and the app's version to every request. */
export class ApiClient implements Api {
  /** Called after each request. If it failed, gets the error and the time when the request was sent. */
  onEnded: (failure?: ApiError, askedAt?: number) => void = () => {}
  /** Called before each request. The returned callback gets the server's response, never a cached one. */
  onAsked: () => (answer: unknown) => void = () => () => {}
  readonly #patience: Patience
  #isAway = false
  /** Number of repeatable mutations sent so far. */
  #changes = 0

  constructor(
    private readonly config: Pick<AppConfig, 'server' | 'version' | 'clientBundle' | 'timeZone'>,
    private readonly session: Pick<Session, 'authorized' | 'uid'>,
    private readonly answers: Pick<KeptAnswers, 'read' | 'keep' | 'heardOfParts' | 'changed'>,
    private readonly fetch: typeof globalThis.fetch = globalThis.fetch.bind(globalThis),
  ) {
    this.#patience = new Patience(answers, (uid) => this.#isStill(uid))
  }

  async request<Data, Variables>(
    operation: Operation<Data, Variables>,
    variables: Variables,
    options: RequestOptions<Data> = {},
  ): Promise<Data> {
    const { uid } = this.session
    const { whenOld, isForAnyParts = false } = options
    const ask = () => this.#ask(operation, variables, options)
    if (whenOld === undefined || !uid) return (await ask()).data
    const { name, text } = operation
    const about = { uid, language: shownLanguage(), isForAnyParts, askedAt: Date.now() }
    return this.#patience.answer({ name, text, variables, ...about }, whenOld, ask)
  }

  /** The user may have changed while the request was pending. */
  #isStill(uid: string | undefined): uid is string {
    return uid !== undefined && uid === this.session.uid
  }

  async #ask<Data, Variables>(
    operation: Operation<Data, Variables>,
    variables: Variables,
    options: RequestOptions<Data>,
  ): Promise<Told<Data>> {
    const text = JSON.stringify({ operationName: operation.name, query: operation.text, variables })
    // `GetOrCreateUserProfile` is a mutation too, but is sent at every start and only changes something once.
    const isChange = /^mutation (?!Get)/.test(operation.text)
    const message = {
      headers: { 'Accept-Language': shownLanguage() },
      body: options.photo ? toForm(text, options.photo) : text,
      // Lets a change reach the server even if the page closes now. Browsers limit this to small bodies.
      keepalive: isChange && !options.photo && text.length < 8000,
    }
    const send = (signal: AbortSignal) =>
      this.session.authorized(
        (token) => this.#send<Data>({ ...message, signal }, token, options.onSent),
        ({ errors = [] }) => errors.some(({ extensions }) => tokenRefusals.includes(extensions?.code ?? '')),
      )
    const { timeout = options.photo ? 120_000 : 60_000 } = options
    const end = AbortSignal.any([AbortSignal.timeout(timeout), options.signal ?? []].flat())
    const hear = this.onAsked()
    const askedAt = Date.now()
    const { uid } = this.session
    if (isChange) this.#patience.changing()
    if (options.isRepeatable) this.#changes++
    const changes = this.#changes
    // Whether a retry would overwrite a newer change, or apply to the next user of the phone.
    const isOutdated = () => isChange && (changes !== this.#changes || !this.#isStill(uid))
    try {
      const isSentOnce = (isChange && !options.isRepeatable) || this.#isAway
      const patience = Math.trunc(timeout / 3)
      const answer = await (isSentOnce ? send(end) : sendTwice(send, end, patience, isOutdated))
      const parts = answer.extensions?.parts ?? {}
      if (this.#isStill(uid)) this.answers.heardOfParts(uid, parts)
      this.#reached(true)
      hear(answer.data)
      const data = dataOf(answer)
      const changed = options.changed?.(data)
      if (changed && this.#isStill(uid)) this.answers.changed(uid, changed)
      this.onEnded()
      return { data, parts }
    } catch (error) {
      const failure = options.signal?.aborted
        ? new ApiError('The request was given up', 'aborted')
        : failureOf(error)
      if (!isAnswered(failure)) this.#reached(false)
      this.onEnded(failure, askedAt)
      throw failure
    } finally {
      if (isChange) this.#patience.changing()
    }
  }

  #reached(isIt: boolean): void {
    this.#isAway = !isIt
    this.#patience.reached(isIt)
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
    // A refused operation has status 400 or 500, with the errors in the usual JSON body.
    if (response.headers.get('Content-Type')?.includes('json')) {
      const answer = (await response.clone().json()) as Answer<Data>
      if (answer.errors || answer.data) return answer
    }
    throw await refusalOf(response)
  }
}

/** Retries once if the request or its response is lost. */
async function sendTwice<Answer>(
  send: (signal: AbortSignal) => Promise<Answer>,
  end: AbortSignal,
  patience: number,
  isOutdated: () => boolean,
): Promise<Answer> {
  try {
    return await send(AbortSignal.any([end, AbortSignal.timeout(patience)]))
  } catch (error) {
    if (end.aborted || isAnswered(failureOf(error)) || !hasNetwork()) throw error
    await wait(breath)
    end.throwIfAborted()
    if (isOutdated()) throw error
    return send(end)
  }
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
