import { currentLanguage } from '../../l10n'
import { hasNetwork } from '../../platform/connection'
import { fetchWithUploadProgress } from '../../platform/upload'
import type { AppConfig } from '../settings/app-config'
import { type Session, tokenErrorCodes } from '../session/session'
import { wait } from '../wait'
import { type Api, ApiError, isServerReached, type RequestOptions } from './api'
import { toApiError, errorFromResponse } from './to-api-error'
import type { ResponseCache, PartsVersions } from './response-cache'
import type { Operation } from './operation'
import { StaleFallback, type ApiResponse } from './stale-fallback'

interface GraphQLResponse<Data> {
  readonly data?: Data | null
  readonly errors?: readonly { message: string; extensions?: { code?: string } }[]
  /** `parts`: the versions of the user's bricks that the response is based on. */
  readonly extensions?: { readonly parts?: PartsVersions }
}

/** An idempotent mutation that the server hasn't responded to yet. */
interface PendingMutation {
  readonly changedIds: ReadonlySet<string>
  /** Whether a newer mutation has changed one of the same objects, so that a retry would overwrite it. */
  isOutdated: boolean
  /** Ends of earlier mutations of the same objects that were still pending when this one was sent. */
  readonly earlierEnds: readonly Promise<void>[]
  readonly ended: Promise<void>
  readonly end: () => void
}

const retryDelayMs = 400

/** The GraphQL client. Adds the user's token, the language and the app's version to every request. */
export class ApiClient implements Api {
  /**
   * Called after each request. If the request has failed, `error` is given, and `sentAt` is the time when it
   * was sent.
   */
  onRequestEnded: (error?: ApiError, sentAt?: number) => void = () => {}
  /** Called before each request. The returned function gets the server's response, never a cached one. */
  onRequestStarted: () => (data: unknown) => void = () => () => {}
  readonly #staleFallback: StaleFallback
  readonly #pendingMutations = new Set<PendingMutation>()

  constructor(
    private readonly config: Pick<AppConfig, 'server' | 'version' | 'clientBundle' | 'timeZone'>,
    private readonly session: Pick<Session, 'withToken' | 'uid' | 'isServerUnreachable'>,
    private readonly responseCache: Pick<ResponseCache, 'read' | 'write' | 'updatePartsVersions' | 'patch'>,
    private readonly fetch: typeof globalThis.fetch = globalThis.fetch.bind(globalThis),
  ) {
    this.#staleFallback = new StaleFallback(responseCache, (uid) => this.#isCurrentUser(uid))
  }

  async request<Data, Variables>(
    operation: Operation<Data, Variables>,
    variables: Variables,
    options: RequestOptions<Data> = {},
  ): Promise<Data> {
    const { uid } = this.session
    const { onStale, isIndependentOfParts = false, dependsOnSource } = options
    const send = () => this.#execute(operation, variables, options)
    if (onStale === undefined || !uid) return (await send()).data
    const { name, text } = operation
    const language = currentLanguage()
    const validity = { isIndependentOfParts, dependsOnSource }
    const request = { name, text, variables, uid, language, ...validity, sentAt: Date.now() }
    return this.#staleFallback.request(request, onStale, send)
  }

  /** Whether `uid` is still the current user, who may have changed while a request was pending. */
  #isCurrentUser(uid: string | undefined): uid is string {
    return uid !== undefined && uid === this.session.uid
  }

  async #execute<Data, Variables>(
    operation: Operation<Data, Variables>,
    variables: Variables,
    options: RequestOptions<Data>,
  ): Promise<ApiResponse<Data>> {
    const operationJson = JSON.stringify({ operationName: operation.name, query: operation.text, variables })
    // `GetOrCreateUserProfile` is a mutation too, but counts as a query: it changes something only for a new
    // user.
    const isWrite = /^mutation (?!Get)/.test(operation.text)
    const requestInit = {
      headers: { 'Accept-Language': currentLanguage() },
      body: options.photo ? toFormData(operationJson, options.photo) : operationJson,
      // Lets a change reach the server even if the page is closed now. Browsers limit this to small bodies.
      keepalive: isWrite && !options.photo && operationJson.length < 8000,
    }
    const send = (signal: AbortSignal) =>
      this.session.withToken(
        (token) => this.#send<Data>({ ...requestInit, signal }, token, options.onUploadProgress),
        ({ errors = [] }) =>
          errors.some(({ extensions }) => tokenErrorCodes.includes(extensions?.code ?? '')),
      )
    const { timeoutMs = options.photo ? 120_000 : 60_000 } = options
    const abortSignal = AbortSignal.any([AbortSignal.timeout(timeoutMs), options.signal ?? []].flat())
    const onResponse = this.onRequestStarted()
    const sentAt = Date.now()
    const { uid } = this.session
    if (isWrite) this.#staleFallback.invalidatePending()
    const { retryUnlessChanged: changedIds } = options
    const mutation = changedIds && this.#addPendingMutation(changedIds)
    // Whether a retry would overwrite a newer change, or apply to the next user of the phone.
    const isOutdated = () => isWrite && (mutation?.isOutdated || !this.#isCurrentUser(uid))
    try {
      const isSentOnce = (isWrite && !mutation) || this.session.isServerUnreachable
      const firstTimeoutMs = Math.trunc(timeoutMs / 3)
      let response = await (isSentOnce
        ? send(abortSignal)
        : sendWithRetry(send, abortSignal, firstTimeoutMs, isOutdated))
      if (mutation?.earlierEnds.length) {
        // A stalled earlier mutation may have reached the server last, and overwritten this one.
        await Promise.all(mutation.earlierEnds)
        if (!isOutdated()) response = await send(abortSignal)
      }
      const parts = response.extensions?.parts ?? {}
      if (response.extensions?.parts && this.#isCurrentUser(uid))
        this.responseCache.updatePartsVersions(uid, parts, sentAt)
      this.#setServerReachable(true)
      onResponse(response.data)
      const data = dataOf(response)
      const patch = options.cachePatch?.(data)
      if (patch && this.#isCurrentUser(uid)) this.responseCache.patch(uid, patch)
      this.onRequestEnded()
      return { data, parts }
    } catch (error) {
      const apiError = options.signal?.aborted
        ? new ApiError('The request was aborted', 'aborted')
        : toApiError(error)
      if (!isServerReached(apiError)) this.#setServerReachable(false)
      this.onRequestEnded(apiError, sentAt)
      throw apiError
    } finally {
      if (mutation) {
        this.#pendingMutations.delete(mutation)
        mutation.end()
      }
      if (isWrite) this.#staleFallback.invalidatePending()
    }
  }

  #addPendingMutation(changedIds: readonly string[]): PendingMutation {
    const earlier = [...this.#pendingMutations].filter((other) =>
      changedIds.some((id) => other.changedIds.has(id)),
    )
    for (const other of earlier) other.isOutdated = true
    let end = () => {}
    const ended = new Promise<void>((resolve) => (end = resolve))
    const earlierEnds = earlier.map((other) => other.ended)
    const mutation = { changedIds: new Set(changedIds), isOutdated: false, earlierEnds, ended, end }
    this.#pendingMutations.add(mutation)
    return mutation
  }

  #setServerReachable(isReachable: boolean): void {
    this.session.isServerUnreachable = !isReachable
    this.#staleFallback.setServerReachable(isReachable)
  }

  async #send<Data>(
    requestInit: RequestInit,
    token: string,
    onUploadProgress: RequestOptions['onUploadProgress'],
  ): Promise<GraphQLResponse<Data>> {
    const send = onUploadProgress ? fetchWithUploadProgress(onUploadProgress) : this.fetch
    const response = await send(`${this.config.server}/graphql`, {
      ...requestInit,
      method: 'POST',
      headers: {
        ...requestInit.headers,
        ...(typeof requestInit.body === 'string' && { 'Content-Type': 'application/json' }),
        Authorization: `Bearer ${token}`,
        'Client-OS': 'Android',
        'Client-Version': this.config.version,
        'Client-Bundle': this.config.clientBundle,
        'Client-Timezone': this.config.timeZone,
        'Client-App': 'Stavlin',
      },
    })
    // A GraphQL error may have status 400 or 500, but its body is an ordinary response.
    if (response.headers.get('Content-Type')?.includes('json')) {
      const body = (await response.clone().json()) as GraphQLResponse<Data>
      if (body.errors || body.data) return body
    }
    throw await errorFromResponse(response)
  }
}

/** Sends the request again if it or its response was lost. `firstTimeoutMs`: timeout of the first attempt. */
async function sendWithRetry<Result>(
  send: (signal: AbortSignal) => Promise<Result>,
  abortSignal: AbortSignal,
  firstTimeoutMs: number,
  isOutdated: () => boolean,
): Promise<Result> {
  try {
    return await send(AbortSignal.any([abortSignal, AbortSignal.timeout(firstTimeoutMs)]))
  } catch (error) {
    if (abortSignal.aborted || isServerReached(toApiError(error)) || !hasNetwork()) throw error
    await wait(retryDelayMs)
    abortSignal.throwIfAborted()
    if (isOutdated()) throw error
    return send(abortSignal)
  }
}

function toFormData(operationJson: string, photo: Blob): FormData {
  const form = new FormData()
  form.append('operation', operationJson)
  form.append('photo', photo)
  return form
}

function dataOf<Data>({ data, errors }: GraphQLResponse<Data>): Data {
  const error = errors?.[0]
  if (error) throw new ApiError(error.message, 'refused', error.extensions?.code)
  if (!data) throw new ApiError('The response has no data', 'refused')
  return data
}
