import type { Services } from '../services'
import { HttpError } from './errors'
import type { HttpRequest } from './request'

export interface Route {
  /** Default: GET. */
  readonly method?: 'POST' | 'DELETE'
  /** `:name` matches one segment of the path, `*` at the end matches the rest. */
  readonly path: string
  /**
   * For routes that accept more than 64 KB. Authenticates the sender before the body is read, so that large
   * bodies from strangers are never kept in memory.
   */
  readonly largeBody?: {
    /** Maximum size of the body in bytes. */
    readonly maxBytes: number
    /** Returns the sender's account, or undefined if the request doesn't authenticate them. */
    readonly accountOf: (request: HttpRequest, services: Services) => string | undefined
  }
  /** Returns undefined if the server should look for a file of the app at this address. */
  readonly handle: (
    request: HttpRequest,
    services: Services,
    parameters: Parameters,
  ) => Response | undefined | Promise<Response | undefined>
}

type Parameters = Readonly<Record<string, string>>

interface RouteMatch {
  readonly route: Route
  readonly parameters: Parameters
}

export function createRouter(
  routes: readonly Route[],
): (method: string, path: string) => RouteMatch | undefined {
  const patterns = routes.map((route) => ({ route, pattern: toPattern(route.path) }))
  return (method, path) => {
    let isKnownPath = false
    for (const { route, pattern } of patterns) {
      const match = pattern.exec(path)
      if (!match) continue
      if (route.method ? route.method === method : ['GET', 'HEAD'].includes(method))
        return { route, parameters: decode(match.groups ?? {}) }
      isKnownPath = true
    }
    if (isKnownPath)
      throw new HttpError(405, 'METHOD_NOT_ALLOWED', 'This method is not allowed for this address')
    return undefined
  }
}

function toPattern(path: string): RegExp {
  const source = path
    .replace(/[.+?^${}()|[\]\\]/g, '\\$&')
    .replace(/:(\w+)/g, '(?<$1>[^/]+)')
    .replace(/\*$/, '(?<rest>.+)')
  return new RegExp(`^${source}/?$`)
}

function decode(parameters: Record<string, string>): Parameters {
  try {
    return Object.fromEntries(
      Object.entries(parameters).map(([name, value]) => [name, decodeURIComponent(value)]),
    )
  } catch {
    throw new HttpError(400, 'BAD_ADDRESS', 'The address is invalid')
  }
}
