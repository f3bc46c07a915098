import { readFileSync, readdirSync } from 'node:fs'
import { createHash } from 'node:crypto'
import { Accounts } from './auth/accounts'
import { authRoutes } from './auth/routes'
import { Database } from './store/database'
import { assertDataComplete } from './store/data-folder'
import { migrate, seed } from './store/migrate'
import { removeOrphans } from './store/orphans'
import { graphqlRoute } from './graphql/endpoint'
import { AppFiles } from './http/app-files'
import type { Certificate } from './http/certificate'
import { HttpError } from './http/errors'
import { defaultMaxBodyBytes } from './http/request'
import { listen } from './http/listen'
import { createRouter } from './http/router'
import { Pictures } from './media/pictures'
import { pictureRoutes } from './media/routes'
import { UserPhotos } from './media/user-photos'
import { Limits } from './limits'
import { Push } from './push'
import { createRecogniser, type Recogniser } from './bricks/recognition'
import type { Services } from './services'
import type { Settings } from './settings'
import { explainError } from './start-error'
import { TestSwitches } from './testing/switches'
import { topics } from './topics'
import { removeExpiredLogs } from './topics/app/log'
import { WebPush } from './web-push'

export interface RunningServer {
  readonly port: number
  readonly services: Services
  close(): Promise<void>
}

export interface ServerOptions {
  /** Replaces the recognition of bricks in tests. */
  readonly recogniser?: Recogniser
  /** Replaces the clock in tests. */
  readonly now?: () => Date
  /** Makes the server use HTTPS. */
  readonly certificate?: Certificate
}

const cleanUpIntervalMs = 86_400_000
/**
 * How long a photo is safe from the cleanup after its upload, because the row that refers to it may not be
 * saved yet.
 */
const uploadGracePeriodMs = 3_600_000

export async function startServer(settings: Settings, options: ServerOptions = {}): Promise<RunningServer> {
  const now = options.now ?? (() => new Date())
  assertDataComplete(settings.dataFolder)
  const db = new Database(settings.dataFolder)
  removeOrphans(db)
  migrate(db, topics)
  seed(db, topics, worldVersion(), now())

  const limits = new Limits(settings, now)
  const pictures = new Pictures(settings.dataFolder, (sender, bytes) => limits.countPhotoSize(sender, bytes))
  const webPush = new WebPush(db, settings)
  const services: Services = {
    settings,
    db,
    accounts: new Accounts(db, settings.dataFolder, now),
    pictures,
    photos: new UserPhotos(
      db,
      pictures,
      topics.flatMap((topic) => topic.photosSql ?? []),
    ),
    recogniser: options.recogniser ?? createRecogniser(),
    push: new Push(db, webPush),
    webPush,
    limits,
    now,
  }
  const cleanUp = async (gracePeriodMs: number) => {
    for (const task of [
      () => removeExpiredLogs(services),
      () => services.photos.cleanUp(now(), gracePeriodMs),
    ])
      try {
        await task()
      } catch (error) {
        console.error(explainError(error))
      }
  }
  // At the start no upload is in progress, so there is no grace period.
  await cleanUp(0)
  const cleanUpTimer = setInterval(() => void cleanUp(uploadGracePeriodMs), cleanUpIntervalMs).unref()

  const switches = settings.testSwitches ? new TestSwitches(settings.testDelayMs) : undefined
  const findRoute = createRouter([
    graphqlRoute(services, topics, switches),
    ...authRoutes,
    ...pictureRoutes,
    ...topics.flatMap((topic) => topic.routes ?? []),
    ...(switches?.routes ?? []),
  ])
  const app = new AppFiles(settings.appFolder)

  const listener = await listen({
    host: settings.host,
    port: settings.port,
    certificate: options.certificate,
    behindProxy: settings.behindProxy,
    authorizeBody: (request) => {
      const largeBody = findRoute(request.method, new URL(request.url).pathname)?.route.largeBody
      const account = largeBody?.accountOf(request, services)
      if (!largeBody || !account) return { account: '', maxBodyBytes: defaultMaxBodyBytes }
      if (Number(request.headers.get('content-length')) > defaultMaxBodyBytes) pictures.decoders.warmUp()
      return { account, maxBodyBytes: largeBody.maxBytes }
    },
    handle: async (request) => {
      const { pathname } = new URL(request.url)
      const match = findRoute(request.method, pathname)
      const response = await match?.route.handle(request, services, match.parameters)
      if (match) await switches?.delayResponse()
      if (response) return response
      const file =
        request.method === 'GET' || request.method === 'HEAD' ? await app.serve(request, pathname) : undefined
      if (!file) throw new HttpError(404, 'NOT_FOUND', 'There is nothing at this address')
      return file
    },
  })

  return {
    port: listener.port,
    services,
    close: async () => {
      clearInterval(cleanUpTimer)
      services.push.close()
      await listener.close()
      await Promise.all([pictures.decoders.close(), services.recogniser.close()])
      db.close()
    },
  }
}

/** Returns a hash of the brick data. When it changes, the next start adds the new data to the database. */
function worldVersion(): string {
  const folder = new URL('./bricks/data/', import.meta.url)
  const hash = createHash('sha1')
  for (const name of readdirSync(folder, { recursive: true, encoding: 'utf8' }).sort())
    if (name.endsWith('.json')) hash.update(name).update(readFileSync(new URL(name, folder)))
  return hash.digest('hex')
}
