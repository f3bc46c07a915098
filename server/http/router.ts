import type { Services } from '../services'
import { HttpError } from './errors'
import type { Incoming } from './incoming'

export interface Route {
  /** Else it is GET. */
  readonly method?: 'POST' | 'DELETE'
  /** `:name` stands for one step of the path, `*` at the end for all the rest. */
  readonly path: string
  /** For those who may send more than 64 KB. They are known before the body comes: what strangers send is not kept. */
  readonly largeBody?: {
    /** In bytes. */
    readonly limit: number
    /** undefined for strangers. */
    readonly accountOf: (request: Incoming, services: Services) => string | undefined
  }
  /** undefined: the address may still be a file of the app. */
  readonly answer: (
    request: Incoming,
    services: Services,
    parameters: Parameters,
  ) => Response | undefined | Promise<Response | undefined>
}

type Parameters = Readonly<Record<string, string>>

export interface Match {
  readonly route: Route
  readonly parameters: Parameters
}

export function createRouter(routes: readonly Route[]): (method: string, path: string) => Match | undefined {
  const patterns = routes.map((route) => ({ route, pattern: toPattern(route.path) }))
  return (method, path) => {
    let known = false
    for (const { route, pattern } of patterns) {
      const found = pattern.exec(path)
      if (!found) continue
      if (route.method ? route.method === method : ['GET', 'HEAD'].includes(method))
        return { route, parameters: decode(found.groups ?? {}) }
      known = true
    }
    if (known) throw new HttpError(405, 'METHOD_NOT_ALLOWED', 'This address does not take this method')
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
    throw new HttpError(400, 'BAD_ADDRESS', 'The address is not well formed')
  }
}
