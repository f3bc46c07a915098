import { networkInterfaces } from 'node:os'
import { encodeQR } from 'qr'

export function localAddresses(): string[] {
  return Object.values(networkInterfaces())
    .flatMap((entries) => entries ?? [])
    .filter(({ family, internal }) => family === 'IPv4' && !internal)
    .map(({ address }) => address)
}

/** `firstAddress`: the address by which phones have known this machine so far. */
export function printAddress(
  url: string,
  address: string | undefined,
  firstAddress: string | undefined,
): void {
  if (!address)
    return console.log('This computer is in no network, so no phone finds it. Connect it, and start again.')
  console.log(`\n${encodeQR(url, 'term')}`)
  console.log('Scan this with your phone, which must be in the same network.')
  console.log('The certificate was made by this computer: let your browser go on when it warns.')
  if (address !== firstAddress)
    console.warn(
      `\nThis computer was ${firstAddress} and is ${address} now. To phones that is another app, which knows nobody: only who has signed in finds their things there. Let your router give this computer its old address again; server/README.md tells more.`,
    )
}
