import { readSettings } from './settings'
import { startServer } from './server'

const settings = readSettings(process.env, process.argv.slice(2))
const server = await startServer(settings)
console.log(`Ready: http://${settings.host}:${server.port}`)

for (const signal of ['SIGINT', 'SIGTERM'] as const)
  process.once(signal, () => {
    void server.close().then(() => process.exit(0))
  })
