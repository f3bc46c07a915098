import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import { join } from 'node:path'
import { readOrCreateSecret } from '../store/secret-file'

type TokenVerification = { readonly account: string } | 'expired' | 'invalid'

interface Claims {
  sub: string
  iat: number
  exp: number
}

const header = encode({ alg: 'HS256', typ: 'JWT' })

/** Signs and verifies the short-lived tokens that identify an account. */
export class Tokens {
  readonly #secret: Buffer
  readonly lifetimeSeconds = 3600
  /** Tokens that were signed before this time count as expired. Unix time in milliseconds. */
  #validFrom = 0

  constructor(folder: string) {
    this.#secret = readOrCreateSecret(join(folder, 'token.key'), () => randomBytes(32))
  }

  sign(account: string, now: Date): string {
    const claims: Claims = {
      sub: account,
      iat: now.getTime() / 1000,
      exp: now.getTime() / 1000 + this.lifetimeSeconds,
    }
    const content = `${header}.${encode(claims)}`
    return `${content}.${this.#signatureOf(content)}`
  }

  verify(token: string, now: Date): TokenVerification {
    const end = token.lastIndexOf('.')
    const content = token.slice(0, end)
    if (end < 0 || !isEqual(token.slice(end + 1), this.#signatureOf(content))) return 'invalid'
    const { sub, iat, exp } = JSON.parse(
      Buffer.from(content.split('.')[1]!, 'base64url').toString(),
    ) as Claims
    const time = now.getTime()
    return exp * 1000 <= time || iat * 1000 < this.#validFrom ? 'expired' : { account: sub }
  }

  expireAll(now: Date): void {
    this.#validFrom = now.getTime() + 1
  }

  #signatureOf(content: string): string {
    return createHmac('sha256', this.#secret).update(content).digest('base64url')
  }
}

function encode(part: object): string {
  return Buffer.from(JSON.stringify(part)).toString('base64url')
}

function isEqual(given: string, expected: string): boolean {
  const [a, b] = [Buffer.from(given), Buffer.from(expected)]
  return a.length === b.length && timingSafeEqual(a, b)
}
