import { lookup } from 'node:dns/promises'
import { BlockList } from 'node:net'
import { join } from 'node:path'
import * as v from 'valibot'
import { generateRequestDetails, generateVAPIDKeys, type VapidKeys } from 'web-push'
import { isSupportedLanguage } from '../src/l10n/locale'
import type { LanguageCode } from './language'
import type { LocalisedMessage } from './push'
import type { Settings } from './settings'
import type { Database } from './store/database'
import { readOrCreateSecret } from './store/secret-file'

/** Push subscription of a device. Without `address`, the device unsubscribes. */
const registrationSchema = v.object({
  device: v.pipe(v.string(), v.uuid()),
  language: v.optional(v.string(), 'en'),
  address: v.optional(
    v.object({
      endpoint: v.pipe(v.string(), v.url(), v.maxLength(2000)),
      keys: v.object({ p256dh: v.string(), auth: v.string() }),
    }),
  ),
})

const vapidKeysSchema = v.pipe(
  v.string(),
  v.parseJson(),
  v.object({ publicKey: v.string(), privateKey: v.string() }),
)

interface Device {
  readonly id: string
  readonly language: LanguageCode
  readonly address: string
}

/** Push services require a contact, even if the operator has set none. */
const defaultContact = 'mailto:support@stavlin.example'
/** How long push services store an undelivered message. */
const ttlSeconds = 86_400
const timeoutMs = 10_000
const maxDevicesPerUser = 10

/** Private address ranges, which can't be reached from the internet. */
const privateNetworks = new BlockList()
for (const [net, bits] of [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.168.0.0', 16],
] as const)
  privateNetworks.addSubnet(net, bits)
for (const [net, bits] of [
  ['::', 127],
  ['fc00::', 7],
  ['fe80::', 10],
] as const)
  privateNetworks.addSubnet(net, bits, 'ipv6')

/** Whether a host name resolves to a private address, as even a public name may do. */
export async function resolvesToPrivateAddress(name: string): Promise<boolean> {
  const addresses = await lookup(name, { all: true })
  return addresses.some(({ address, family }) =>
    privateNetworks.check(address, family === 6 ? 'ipv6' : 'ipv4'),
  )
}

/** Sends push messages through the push service of the user's browser, which also reaches closed apps. */
export class WebPush {
  readonly #keys: VapidKeys

  constructor(
    private readonly db: Database,
    private readonly settings: Settings,
  ) {
    // The keys are stored, because with new ones all browsers would have to subscribe again.
    const keys = readOrCreateSecret(
      join(settings.dataFolder, 'push-keys.json'),
      () => JSON.stringify(generateVAPIDKeys()),
      (content) => v.is(vapidKeysSchema, content.toString()),
    )
    this.#keys = JSON.parse(keys.toString()) as VapidKeys
  }

  /** Browsers need this key to subscribe. They only accept messages signed with the matching private key. */
  get publicKey(): string {
    return this.#keys.publicKey
  }

  /**
   * Registers a device for this user, replacing its previous user. Removes the device if `text` contains no
   * `address`. Returns false if `text` is invalid or the address is not allowed.
   */
  register(userId: string, account: string, text: string): boolean {
    const parsed = v.safeParse(v.pipe(v.string(), v.parseJson(), registrationSchema), text)
    if (!parsed.success) return false
    const { device: id, language, address } = parsed.output
    if (!address) {
      this.#unregister(id)
      return true
    }
    if (!this.#isAllowedEndpoint(address.endpoint)) return false
    this.db.run(
      'insert or replace into push_devices (id, user_id, account_id, language, address) values (?, ?, ?, ?, ?)',
      id,
      userId,
      account,
      isSupportedLanguage(language) ? language : 'en',
      JSON.stringify(address),
    )
    // Without this limit a single like could send thousands of requests to arbitrary hosts.
    this.db.run(
      `delete from push_devices where rowid in (
         select rowid from push_devices where user_id = ? order by rowid desc limit -1 offset ?)`,
      userId,
      maxDevicesPerUser,
    )
    return true
  }

  /** Sends the message in the background. */
  send(userId: string, createMessage: LocalisedMessage): void {
    const devices = this.db.all<Device>(
      'select id, language, address from push_devices where user_id = ?',
      userId,
    )
    for (const { id, language, address } of devices)
      this.#sendTo(address, JSON.stringify(createMessage(language)))
        .then((isRegistered) => isRegistered || this.#unregister(id))
        .catch((error: unknown) => console.warn('A push message could not be delivered:', String(error)))
  }

  #unregister(device: string): void {
    this.db.run('delete from push_devices where id = ?', device)
  }

  /** Sends a message. Returns false if the device is no longer subscribed. */
  async #sendTo(address: string, message: string): Promise<boolean> {
    const { endpoint, method, headers, body } = generateRequestDetails(JSON.parse(address), message, {
      TTL: ttlSeconds,
      vapidDetails: { subject: this.settings.contact ?? defaultContact, ...this.#keys },
    })
    if (!this.settings.testSwitches && (await resolvesToPrivateAddress(new URL(endpoint).hostname)))
      return false
    const { status } = await fetch(endpoint, {
      method,
      headers: headers as Record<string, string>,
      body: new Uint8Array(body!),
      redirect: 'error',
      signal: AbortSignal.timeout(timeoutMs),
    })
    return status !== 404 && status !== 410
  }

  /**
   * Whether the server may send requests to this address. Clients choose it, so it must not lead into the
   * server's own network.
   */
  #isAllowedEndpoint(endpoint: string): boolean {
    const { protocol, hostname } = new URL(endpoint)
    const isPublicName = /^[a-z\d-]+(\.[a-z\d-]+)*\.[a-z]{2,}$/i.test(hostname)
    return (
      this.settings.testSwitches ||
      (protocol === 'https:' && isPublicName && !/\.(local|internal)$/.test(hostname))
    )
  }
}
