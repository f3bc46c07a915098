import { resolve } from 'node:path'
import { fileURLToPath } from 'node:url'

export interface Settings {
  readonly host: string
  readonly port: number
  /** Everything that the server keeps. */
  readonly dataFolder: string
  /** The built app. */
  readonly appFolder: string
  /** In milliseconds: how long only its author sees a new post. */
  readonly reviewTime: number
  /** Switches for tests: operations that fail or wait, tokens that run out. */
  readonly testSwitches: boolean
  /** Serves the local network over HTTPS. */
  readonly phone: boolean
}

const project = fileURLToPath(new URL('..', import.meta.url))

export function readSettings(environment: NodeJS.ProcessEnv, args: readonly string[]): Settings {
  const phone = args.includes('--phone')
  const port = Number(environment.PORT || 4173)
  if (!Number.isInteger(port) || port < 0 || port > 65535)
    throw new Error(`PORT is no port: ${environment.PORT}`)
  return {
    host: environment.HOST || (phone ? '0.0.0.0' : '127.0.0.1'),
    port,
    dataFolder: resolve(project, environment.DATA_DIR || 'data'),
    appFolder: resolve(project, 'dist'),
    reviewTime: readNumber(environment, 'REVIEW_SECONDS', 60) * 1000,
    testSwitches: environment.TEST_SWITCHES === '1',
    phone,
  }
}

function readNumber(environment: NodeJS.ProcessEnv, name: string, otherwise: number): number {
  const value = Number(environment[name] || otherwise)
  if (!(value >= 0)) throw new Error(`${name} is no number: ${environment[name]}`)
  return value
}
