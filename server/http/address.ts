import type { IncomingMessage } from 'node:http'

/** Set by ourselves, whatever a client sends in its place. */
export const addressHeader = 'client-address'

export function addressOf(request: Request): string {
  return request.headers.get(addressHeader) ?? ''
}

/** Of an IPv6 address only the part that a provider gives out: the rest its owner chooses anew at will. */
export function readAddress({ headers, socket }: IncomingMessage, behindProxy: boolean): string {
  const forwarded = behindProxy ? String(headers['x-forwarded-for'] ?? '').split(',') : []
  const address = (forwarded.at(-1)?.trim() || socket.remoteAddress || '').replace(/^::ffff:/, '')
  return address.includes(':') ? address.split(':').slice(0, 4).join(':') : address
}
