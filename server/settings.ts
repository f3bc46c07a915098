import { resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { StartError } from './start-error'

export interface Settings {
  readonly host: string
  readonly port: number
  /** Everything that the server keeps. */
  readonly dataFolder: string
  /** The built app. */
  readonly appFolder: string
  /** In milliseconds: how long only its author sees a new post. */
  readonly reviewTime: number
  /** Where whoever runs the server is reached, by users and by push services: "mailto:…" or "https://…". */
  readonly contact?: string
  /** Switches for tests: operations that fail or wait, tokens that run out. */
  readonly testSwitches: boolean
  /** In milliseconds: how late all but the app's own files comes, with test switches only. */
  readonly testDelay: number
  /** Serves the local network over HTTPS. */
  readonly phone: boolean
  /** Another server stands in front of this one and tells where a request comes from. */
  readonly behindProxy: boolean
}

const project = fileURLToPath(new URL('..', import.meta.url))

export function readSettings(environment: NodeJS.ProcessEnv, args: readonly string[]): Settings {
  const phone = args.includes('--phone')
  const port = Number(environment.PORT || 4173)
  if (!Number.isInteger(port) || port < 0 || port > 65535)
    throw new StartError(`PORT is no port: ${environment.PORT}`)
  return {
    host: environment.HOST || (phone ? '0.0.0.0' : '127.0.0.1'),
    port,
    dataFolder: resolve(project, environment.DATA_DIR || 'data'),
    appFolder: resolve(project, 'dist'),
    reviewTime: readNumber(environment, 'REVIEW_SECONDS', 60) * 1000,
    contact: readContact(environment.CONTACT),
    testSwitches: readSwitch(environment, 'TEST_SWITCHES'),
    testDelay: readNumber(environment, 'TEST_DELAY', 0),
    phone,
    behindProxy: readSwitch(environment, 'BEHIND_PROXY'),
  }
}

function readContact(given: string | undefined): string | undefined {
  if (!given) return undefined
  const contact = /^[^\s:/@]+@[^\s:/@]+$/.test(given) ? `mailto:${given}` : given
  if (!/^(mailto:[^\s@]+@[^\s@]+|https:\/\/[^\s/]+\S*)$/.test(contact))
    throw new StartError(`CONTACT must be an e-mail address or begin with https://, unlike ${given}`)
  return contact
}

function readSwitch(environment: NodeJS.ProcessEnv, name: string): boolean {
  const value = environment[name] || '0'
  if (value !== '0' && value !== '1') throw new StartError(`${name} is either 1 or 0, not ${value}`)
  return value === '1'
}

function readNumber(environment: NodeJS.ProcessEnv, name: string, otherwise: number): number {
  const value = Number(environment[name] || otherwise)
  if (!(value >= 0)) throw new StartError(`${name} is no number: ${environment[name]}`)
  return value
}
