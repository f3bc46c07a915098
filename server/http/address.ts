import type { IncomingMessage } from 'node:http'

/**
 * Returns the client's address. Of an IPv6 address only the first 56 bits count, because users can change the
 * rest at will.
 */
export function readClientAddress({ headers, socket }: IncomingMessage, behindProxy: boolean): string {
  const forwarded = behindProxy ? String(headers['x-forwarded-for'] ?? '').split(',') : []
  const rawAddress = forwarded.at(-1)?.trim() || socket.remoteAddress || ''
  // Some proxies add the port, or write an IPv4 address in IPv6 notation.
  const address = rawAddress
    .replace(/^\[(.+)\](:\d+)?$/, '$1')
    .replace(/^(?:::ffff:)?(\d+\.[\d.]+)(?::\d+)?$/i, '$1')
  if (!address.includes(':')) return address
  const [a, b, c, d] = expandIPv6(address)
  return [a, b, c, (parseInt(d!, 16) >> 8).toString(16)].join(':')
}

/** Returns the eight groups of an IPv6 address, with "::" replaced by zeros. */
function expandIPv6(address: string): string[] {
  const [start = [], end = []] = address.split('::').map((side) => side.split(':').filter(Boolean))
  const zeros = Array.from({ length: Math.max(0, 8 - start.length - end.length) }, () => '0')
  return [...start, ...zeros, ...end].map((group) => parseInt(group, 16).toString(16))
}
