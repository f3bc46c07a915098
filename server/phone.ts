import { networkInterfaces } from 'node:os'
import { encodeQR } from 'qr'

/** This machine's addresses in the local network. */
export function localAddresses(): string[] {
  return Object.values(networkInterfaces())
    .flatMap((entries) => entries ?? [])
    .filter(({ family, internal }) => family === 'IPv4' && !internal)
    .map(({ address }) => address)
}

export function printAddress(url: string): void {
  console.log(`\n${encodeQR(url, 'term')}`)
  console.log('Scan this with your phone, which must be in the same network.')
  console.log('The certificate was made by this computer: let your browser go on when it warns.')
}
