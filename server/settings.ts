import { resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { StartError } from './start-error'

export interface Settings {
  readonly host: string
  readonly port: number
  /** Folder for all data of the server. */
  readonly dataFolder: string
  /** Folder of the built app. */
  readonly appFolder: string
  /** How long a new post is visible only to its author. */
  readonly reviewTimeMs: number
  /** The operator's contact for users and push services, such as "mailto:ann@example.org" or "https://…". */
  readonly contact?: string
  /** Allows tests to slow down or break operations, and to expire tokens. */
  readonly testSwitches: boolean
  /** Delay of all responses except the app's files. Needs `testSwitches`. */
  readonly testDelayMs: number
  /** Whether phones in the local network can use the app. Needs HTTPS. */
  readonly servesLocalNetwork: boolean
  /** Whether a reverse proxy forwards the requests and adds the client's address. */
  readonly behindProxy: boolean
}

const projectFolder = fileURLToPath(new URL('..', import.meta.url))

export function readSettings(environment: NodeJS.ProcessEnv, args: readonly string[]): Settings {
  const servesLocalNetwork = args.includes('--phone')
  const port = Number(environment.PORT || 4173)
  if (!Number.isInteger(port) || port < 0 || port > 65535)
    throw new StartError(`PORT is not a valid port: ${environment.PORT}`)
  return {
    host: environment.HOST || (servesLocalNetwork ? '0.0.0.0' : '127.0.0.1'),
    port,
    dataFolder: resolve(projectFolder, environment.DATA_DIR || 'data'),
    appFolder: resolve(projectFolder, 'dist'),
    reviewTimeMs: readNumber(environment, 'REVIEW_SECONDS', 60) * 1000,
    contact: readContact(environment.CONTACT),
    testSwitches: readSwitch(environment, 'TEST_SWITCHES'),
    testDelayMs: readNumber(environment, 'TEST_DELAY', 0),
    servesLocalNetwork,
    behindProxy: readSwitch(environment, 'BEHIND_PROXY'),
  }
}

function readContact(input: string | undefined): string | undefined {
  if (!input) return undefined
  const contact = /^[^\s:/@]+@[^\s:/@]+$/.test(input) ? `mailto:${input}` : input
  if (!/^(mailto:[^\s@]+@[^\s@]+|https:\/\/[^\s/]+\S*)$/.test(contact))
    throw new StartError(`CONTACT must be an e-mail address or begin with https://, not ${input}`)
  return contact
}

function readSwitch(environment: NodeJS.ProcessEnv, name: string): boolean {
  const value = environment[name] || '0'
  if (value !== '0' && value !== '1') throw new StartError(`${name} must be 1 or 0, not ${value}`)
  return value === '1'
}

function readNumber(environment: NodeJS.ProcessEnv, name: string, defaultValue: number): number {
  const value = Number(environment[name] || defaultValue)
  if (!(value >= 0)) throw new StartError(`${name} must be a number of at least 0, not ${environment[name]}`)
  return value
}
