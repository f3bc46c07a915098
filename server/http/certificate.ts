import {
  createHash,
  createPrivateKey,
  generateKeyPairSync,
  randomBytes,
  sign,
  X509Certificate,
} from 'node:crypto'
import { existsSync, mkdirSync, readFileSync } from 'node:fs'
import { isIPv4 } from 'node:net'
import { join } from 'node:path'
import { writeSecret } from '../store/secret-file'

export interface Certificate {
  readonly key: string
  readonly cert: string
}

interface StoredCertificate extends Certificate {
  /**
   * This machine's address when its first certificate was created. Phones have opened the app at this
   * address. At another one, they would treat it as a new app.
   */
  readonly firstAddress: string | undefined
}

/** Browsers reject certificates that are valid for longer. */
const validDays = 397

/**
 * Returns a self-signed certificate, because browsers allow the camera only on secure pages. The certificate
 * is stored, so that a phone has to accept it only once.
 */
export function readOrCreateCertificate(addresses: readonly string[], folder: string): StoredCertificate {
  const file = join(folder, 'certificate.pem')
  const stored = existsSync(file) ? readCertificate(file) : undefined
  const firstAddress = stored?.addresses[0] ?? addresses[0]
  if (stored?.isValid && addresses.every((address) => stored.addresses.includes(address)))
    return { cert: stored.cert, key: stored.key, firstAddress }
  const created = makeCertificate([
    'localhost',
    '127.0.0.1',
    ...new Set([firstAddress, ...addresses].filter((address) => address !== undefined)),
  ])
  mkdirSync(folder, { recursive: true })
  writeSecret(file, `${created.cert}\n\n${created.key}`)
  return { ...created, firstAddress }
}

/** Returns undefined if the file is damaged or incomplete, for example because the disk was full. */
function readCertificate(file: string) {
  const [cert = '', key = ''] = readFileSync(file, 'utf8').split('\n\n')
  if (!cert.endsWith('-----') || !key.trimEnd().endsWith('-----')) return undefined
  let parsed: X509Certificate
  try {
    parsed = new X509Certificate(cert)
    createPrivateKey(key)
  } catch {
    return undefined
  }
  const { validTo, subjectAltName = '' } = parsed
  const addresses = [...subjectAltName.matchAll(/IP Address:([\d.]+)/g)].map(([, address]) => address!)
  return {
    cert,
    key,
    isValid: Date.parse(validTo) > Date.now() + 86_400_000,
    addresses: addresses.filter((address) => address !== '127.0.0.1'),
  }
}

type ObjectId = readonly [number, number, ...number[]]

const commonName: ObjectId = [2, 5, 4, 3]
const subjectKeyIdentifier: ObjectId = [2, 5, 29, 14]
const subjectAlternativeName: ObjectId = [2, 5, 29, 17]
const basicConstraints: ObjectId = [2, 5, 29, 19]
const extendedKeyUsage: ObjectId = [2, 5, 29, 37]
const serverAuthentication: ObjectId = [1, 3, 6, 1, 5, 5, 7, 3, 1]
const ecdsaWithSha256: ObjectId = [1, 2, 840, 10045, 4, 3, 2]

function makeCertificate(hosts: readonly string[]): Certificate {
  const { publicKey, privateKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' })
  const publicBytes = publicKey.export({ type: 'spki', format: 'der' })
  const name = sequence(set(sequence(objectId(...commonName), text('Stavlin on this network'))))
  const start = new Date(Date.now() - 3_600_000)
  const end = new Date(start.getTime() + validDays * 86_400_000)
  const signatureAlgorithm = sequence(objectId(...ecdsaWithSha256))
  const names = hosts.map((host) =>
    isIPv4(host) ? der(0x87, Buffer.from(host.split('.').map(Number))) : der(0x82, Buffer.from(host)),
  )
  const content = sequence(
    der(0xa0, integer(Buffer.from([2]))),
    integer(Buffer.concat([Buffer.from([1]), randomBytes(15)])),
    signatureAlgorithm,
    name,
    sequence(time(start), time(end)),
    name,
    publicBytes,
    der(
      0xa3,
      sequence(
        extension(subjectAlternativeName, sequence(...names)),
        extension(basicConstraints, sequence()),
        extension(extendedKeyUsage, sequence(objectId(...serverAuthentication))),
        extension(subjectKeyIdentifier, der(0x04, createHash('sha1').update(publicBytes).digest())),
      ),
    ),
  )
  const signature = der(0x03, Buffer.from([0]), sign('sha256', content, privateKey))
  const bytes = sequence(content, signatureAlgorithm, signature).toString('base64')
  return {
    cert: `-----BEGIN CERTIFICATE-----\n${bytes.match(/.{1,64}/g)!.join('\n')}\n-----END CERTIFICATE-----`,
    key: privateKey.export({ type: 'pkcs8', format: 'pem' }) as string,
  }
}

/** Encodes a DER element: tag, length, content. */
function der(tag: number, ...parts: Buffer[]): Buffer {
  const content = Buffer.concat(parts)
  const { length } = content
  const size = length < 128 ? [length] : length < 256 ? [0x81, length] : [0x82, length >> 8, length & 255]
  return Buffer.concat([Buffer.from([tag, ...size]), content])
}

const sequence = (...parts: Buffer[]) => der(0x30, ...parts)
const set = (...parts: Buffer[]) => der(0x31, ...parts)
const integer = (value: Buffer) => der(0x02, value)
const text = (value: string) => der(0x0c, Buffer.from(value))
const time = (value: Date) =>
  der(0x17, Buffer.from(`${value.toISOString().replace(/[-:T]/g, '').slice(2, 14)}Z`))
const extension = (id: ObjectId, value: Buffer) => sequence(objectId(...id), der(0x04, value))

function objectId(first: number, second: number, ...rest: number[]): Buffer {
  const bytes = rest.flatMap((value) => {
    const digits = [value & 127]
    for (let remaining = value >> 7; remaining; remaining >>= 7) digits.unshift((remaining & 127) | 128)
    return digits
  })
  return der(0x06, Buffer.from([first * 40 + second, ...bytes]))
}
