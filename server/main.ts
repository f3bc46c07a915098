import { certificateFor } from './http/certificate'
import { localAddresses, printAddress } from './phone'
import { startServer } from './server'
import { readSettings } from './settings'

const settings = readSettings(process.env, process.argv.slice(2))
const addresses = settings.phone ? localAddresses() : []
const certificate = settings.phone
  ? certificateFor(['localhost', '127.0.0.1', ...addresses], settings.dataFolder)
  : undefined
const server = await startServer(settings, { certificate })

const url = certificate
  ? `https://${addresses[0] ?? 'localhost'}:${server.port}`
  : `http://${settings.host}:${server.port}`
if (settings.phone) printAddress(url)
console.log(`Ready: ${url}`)

for (const signal of ['SIGINT', 'SIGTERM'] as const)
  process.once(signal, () => {
    void server.close().then(() => process.exit(0))
  })
