import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { checkConfig } from './config'
import { readOrCreateCertificate } from './http/certificate'
import { localAddresses, printAddress, virtualAddresses } from './local-network'
import { startServer, type RunningServer } from './server'
import { readSettings } from './settings'
import { explainError } from './start-error'
import { assertDataAccess } from './store/data-folder'

/** Maximum duration of a clean shutdown. After that, the process exits anyway. */
const shutdownTimeoutMs = 10_000

// Other users of this machine must not read the server's files.
process.umask(0o077)
try {
  await start()
} catch (error) {
  console.error(explainError(error))
  process.exit(1)
}

async function start(): Promise<void> {
  const settings = readSettings(process.env, process.argv.slice(2))
  assertDataAccess(settings.dataFolder)
  checkConfig(settings)
  const addresses = settings.servesLocalNetwork ? localAddresses() : []
  const certificate = settings.servesLocalNetwork
    ? readOrCreateCertificate(addresses, settings.dataFolder)
    : undefined
  const isFirstStart = !existsSync(join(settings.dataFolder, 'server.db'))
  const server = await startServer(settings, { certificate })
  closeOnSignal(server)
  // Tells the operator why all data seems to be lost if a disk is missing or DATA_DIR is misspelt.
  if (isFirstStart)
    console.log(`There was no data in ${settings.dataFolder} yet: the server starts from scratch.`)

  if (!certificate) return console.log(`Ready: http://${settings.host}:${server.port}`)
  // Phones have never opened the app at a virtual address, so a change of it doesn't matter.
  const isVirtual = virtualAddresses().includes(certificate.firstAddress ?? '')
  const firstAddress = isVirtual ? undefined : certificate.firstAddress
  // Prefers the address at which phones have opened the app so far. At another one they would treat it as a
  // new app.
  const address = addresses.find((address) => address === firstAddress) ?? addresses[0]
  const url = `https://${address ?? 'localhost'}:${server.port}`
  printAddress(url, address, firstAddress)
  console.log(`Ready: ${url}`)
}

/**
 * Closes the server at the first signal and ignores further ones: Ctrl+C reaches all processes of a terminal,
 * and `npm start` forwards it too.
 */
function closeOnSignal(server: RunningServer): void {
  let isClosing = false
  const close = () => {
    if (isClosing) return
    isClosing = true
    setTimeout(() => process.exit(1), shutdownTimeoutMs)
    server.close().then(
      () => process.exit(0),
      (error: unknown) => {
        console.error(explainError(error))
        process.exit(1)
      },
    )
  }
  process.on('SIGINT', close).on('SIGTERM', close)
}
