import { networkInterfaces } from 'node:os'
import { encodeQR } from 'qr'

const virtualNetwork =
  /^(docker|podman|lxd|lxc|incus|br-[\da-f]{12}$|virbr|vmnet|vboxnet)|VirtualBox|VMware|\((WSL|Default Switch)/

export function localAddresses(): string[] {
  return addressesIn((network) => !virtualNetwork.test(network))
}

/** Returns this computer's addresses for its virtual machines and containers, which phones can't reach. */
export function virtualAddresses(): string[] {
  return addressesIn((network) => virtualNetwork.test(network))
}

function addressesIn(isIncluded: (network: string) => boolean): string[] {
  return Object.entries(networkInterfaces())
    .flatMap(([network, entries = []]) => (isIncluded(network) ? entries : []))
    .filter(({ family, internal }) => family === 'IPv4' && !internal)
    .map(({ address }) => address)
}

/**
 * Prints a QR code with the address for phones. `firstAddress`: the address at the server's first start.
 * Warns if it has changed, because phones keep the app's data for each address separately.
 */
export function printAddress(
  url: string,
  address: string | undefined,
  firstAddress: string | undefined,
): void {
  if (!address)
    return console.log(
      'This computer is not connected to a network, so phones can not reach it. Connect it, and start again.',
    )
  console.log(`\n${encodeQR(url, 'term')}`)
  console.log('Scan this with your phone, which must be in the same network.')
  console.log(
    'The browser will warn you, because this computer has created its certificate itself. Continue anyway.',
  )
  if (firstAddress && address !== firstAddress)
    console.warn(
      `\nThe address of this computer has changed from ${firstAddress} to ${address}. Phones treat the new address as another app, where only users who have signed in find their data. Let your router give this computer its old address again; server/README.md explains more.`,
    )
}
