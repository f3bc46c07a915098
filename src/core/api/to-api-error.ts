import * as v from 'valibot'
import { ApiError } from './api'

/** Sent by a gateway that can't reach the server. */
const gatewayStatuses = [502, 503, 504]

const errorResponseSchema = v.object({ error: v.object({ code: v.string(), message: v.string() }) })

export function toApiError(error: unknown): ApiError {
  if (error instanceof ApiError) return error
  const name = error instanceof Error ? error.name : ''
  // Chrome before version 124 reports a timeout as an "AbortError" too.
  if (['TimeoutError', 'AbortError'].includes(name))
    return new ApiError('The server did not respond in time', 'timeout')
  if (error instanceof TypeError) return new ApiError('The server was not reached', 'offline')
  return new ApiError('The response could not be read', 'refused')
}

export async function errorFromResponse(response: Response): Promise<ApiError> {
  if (gatewayStatuses.includes(response.status)) return new ApiError('The server was not reached', 'offline')
  const body = v.safeParse(errorResponseSchema, await response.json().catch(() => undefined))
  return body.success
    ? new ApiError(body.output.error.message, 'refused', body.output.error.code)
    : new ApiError(`The server responded with status ${response.status}`, 'refused')
}
