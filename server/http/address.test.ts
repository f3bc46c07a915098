import type { IncomingMessage } from 'node:http'
import { expect, test } from 'vitest'
import { readClientAddress } from './address'

test('recognises a client in every notation of its address', () => {
  const read = (forwarded: string) =>
    readClientAddress(
      { headers: { 'x-forwarded-for': forwarded }, socket: {} } as unknown as IncomingMessage,
      true,
    )
  for (const [given, expected] of [
    ['1.2.3.4', '1.2.3.4'],
    ['9.9.9.9, 1.2.3.4:1001', '1.2.3.4'],
    ['::ffff:1.2.3.4', '1.2.3.4'],
    ['[::FFFF:1.2.3.4]:443', '1.2.3.4'],
    ['2001:db8::1', '2001:db8:0:0'],
    ['[2001:0DB8::2]:443', '2001:db8:0:0'],
    ['2001:db8:0:12ff:5:6:7:8', '2001:db8:0:12'],
    ['2001:db8:1::', '2001:db8:1:0'],
    ['::1', '0:0:0:0'],
  ])
    expect(read(given!), given).toBe(expected)
})
