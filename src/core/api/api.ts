import type { ChangedThing } from './kept-answers'
import type { Operation } from './operation'

export interface RequestOptions<Answer = unknown> {
  /** Milliseconds until the call fails; when not given 60 seconds, with a photo twice as many. */
  timeout?: number
  signal?: AbortSignal
  /** For what takes its time to send: how much of it has left; null when there is nothing to wait for. */
  onSent?: (percent: number | null) => void
  /** Travels as a file; the variable that takes it is `photoBeside`. */
  photo?: Blob
  /** For a change that says how things are to be: it may arrive twice. */
  isRepeatable?: boolean
  /** Given for a question whose answer stays on the phone; null when only a new one will do. */
  whenOld?: WhenOld | null
  /** That answer is the same whatever bricks the user has; any other one is old when they change. */
  isForAnyParts?: boolean
  /** Of a thing that such answers tell of: what holds now that this is done. */
  changed?: (answer: Answer) => ChangedThing
}

/**
 * While the server is away, or keeps the user waiting, its last answer does for who has nothing to show yet, as long as
 * all that it depends on is as it was. They are told, save nothing that comes out of it, and ask again once the server
 * `isBack`.
 */
export type WhenOld = (isBack: Promise<void>) => void

/** Stands for the photo of the options: as Base64 text it would be a third longer. */
export const photoBeside = 'file:photo'

/** Sends one operation. It gives the data or throws an `ApiError`. */
export interface Api {
  request<Answer, Variables>(
    operation: Operation<Answer, Variables>,
    variables: Variables,
    options?: RequestOptions<Answer>,
  ): Promise<Answer>
}

export class ApiError extends Error {
  override readonly name = 'ApiError'

  constructor(
    message: string,
    /** `offline`: the server was not reached; `refused`: it answered with an error. */
    readonly kind: 'offline' | 'timeout' | 'refused' | 'aborted',
    /** The server's own code, such as "FIREBASE_TOKEN_EXPIRED". */
    readonly code?: string,
  ) {
    super(message)
  }
}

/** For a `catch` that shows a failure: a fault of our own is none of the network, and must be seen. */
export function throwUnlessApiError(error: unknown): asserts error is ApiError {
  if (!(error instanceof ApiError)) throw error
}

/** Whether the server was reached: also a refusal is an answer. */
export function isAnswered(failure: unknown): boolean {
  return !(failure instanceof ApiError && (failure.kind === 'offline' || failure.kind === 'timeout'))
}

/** Whoever runs the server no longer lets this user show anything to others. */
export function isBarred(failure: unknown): boolean {
  return failure instanceof ApiError && failure.code === 'FORBIDDEN'
}

/** What a failed load leaves its screen with. */
export function failedStatus(error: unknown): 'error' | 'gone' {
  return error instanceof ApiError && error.code === 'NOT_FOUND' ? 'gone' : 'error'
}
