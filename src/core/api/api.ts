import type { EntityPatch } from './response-cache'
import type { Operation } from './operation'

export interface RequestOptions<Data = unknown> {
  /** Timeout for the whole request. Default: 60 seconds, or 120 with a photo. */
  timeoutMs?: number
  signal?: AbortSignal
  /** Called during an upload with the percentage sent; null if the upload is too quick to show progress. */
  onUploadProgress?: (percent: number | null) => void
  /** Photo to upload with the request. In the variables, pass `photoPlaceholder` in its place. */
  photo?: Blob
  /**
   * Marks a mutation as idempotent: it is sent again after a network error, unless a newer mutation has
   * changed one of these objects meanwhile, and after an earlier one that might have overwritten it. Contains
   * the id of everything that the mutation changes.
   */
  retryUnlessChanged?: readonly string[]
  /**
   * Turns on caching. With a function, the request may return a cached response, and then calls the function.
   * With null, the request only stores its own response.
   */
  onStale?: OnStale | null
  /** Whether the cached response stays valid when the user's bricks change. */
  isIndependentOfParts?: boolean
  /**
   * The only source of bricks on which the cached response depends. By default, this is the variable
   * `data_source`, or all sources.
   */
  dependsOnSource?: 'CURRENT'
  /** Returns the fields that the mutation has changed, to update cached responses. */
  cachePatch?: (data: Data) => EntityPatch
}

/**
 * Called when a cached response is returned because the server is unreachable or slow. The caller must not
 * save anything derived from that response, and should send the request again once `reconnected` resolves.
 */
export type OnStale = (reconnected: Promise<void>) => void

/**
 * Stands for `options.photo` in the variables. The photo itself is sent as a file, because Base64 would be a
 * third larger.
 */
export const photoPlaceholder = 'file:photo'

/** Sends a GraphQL operation and returns its data. Every failure is thrown as an `ApiError`. */
export interface Api {
  request<Data, Variables>(
    operation: Operation<Data, Variables>,
    variables: Variables,
    options?: RequestOptions<Data>,
  ): Promise<Data>
}

export class ApiError extends Error {
  override readonly name = 'ApiError'

  constructor(
    message: string,
    /** `offline`: the server was not reached; `refused`: the server responded with an error. */
    readonly kind: 'offline' | 'timeout' | 'refused' | 'aborted',
    /** Error code from the server, such as "FIREBASE_TOKEN_EXPIRED". */
    readonly code?: string,
  ) {
    super(message)
  }
}

/**
 * Rethrows every error that isn't a failed request. `catch` blocks that only handle failed requests call this
 * first, so that they don't hide bugs.
 */
export function throwUnlessApiError(error: unknown): asserts error is ApiError {
  if (!(error instanceof ApiError)) throw error
}

/** Whether the server responded, even if with an error. `error`: undefined if the request succeeded. */
export function isServerReached(error: unknown): boolean {
  return !(error instanceof ApiError && (error.kind === 'offline' || error.kind === 'timeout'))
}

/** Whether publishing failed because the operator has blocked this user. */
export function isForbidden(error: unknown): boolean {
  return error instanceof ApiError && error.code === 'FORBIDDEN'
}

/** Whether the server is too busy to recognise a photo now. */
export function isServerBusy(error: unknown): boolean {
  return error instanceof ApiError && ['TOO_BUSY', 'TOO_MANY_REQUESTS'].includes(error.code ?? '')
}

/** Maps an error to the status of what was being loaded: `gone` if the server no longer has it. */
export function loadStatusOf(error: unknown): 'error' | 'gone' {
  return error instanceof ApiError && error.code === 'NOT_FOUND' ? 'gone' : 'error'
}
