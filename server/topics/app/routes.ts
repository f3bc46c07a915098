import * as v from 'valibot'
import { world } from '../../bricks/world'
import { readConfig } from '../../config'
import type { HttpRequest } from '../../http/request'
import type { Route } from '../../http/router'
import { languageOf } from '../../language'
import type { Services } from '../../services'
import { writeLog } from './log'

/** Truncates long texts instead of rejecting the request, because the rest is still useful. */
const truncatedText = (maxLength: number) =>
  v.pipe(
    v.string(),
    v.transform((value) => value.slice(0, maxLength)),
  )
const shortText = truncatedText(200)
const longText = truncatedText(20_000)
const properties = v.record(shortText, v.union([truncatedText(2000), v.number(), v.boolean(), v.null()]))

const eventsRequest = v.object({
  events: v.pipe(
    v.array(v.object({ name: shortText, time: v.optional(shortText), properties })),
    v.maxLength(200),
  ),
  /** Properties of the user, such as the number of their photos. Contact data is not logged. */
  user: v.optional(
    v.pipe(
      properties,
      v.transform(({ email: _email, fcm_token: _token, ...known }) => known),
    ),
  ),
  session: v.optional(shortText),
})

const crashRequest = v.object({
  message: longText,
  stack: v.optional(longText),
  isFatal: v.optional(v.boolean()),
  properties: v.optional(properties),
})

export const appRoutes: Route[] = [
  {
    /**
     * The remote configuration changes the app without a release. The operator writes it to
     * `config/remote.json`.
     */
    path: '/remote-config',
    handle: (_request, { settings }) =>
      Response.json(
        {
          contact: settings.contact,
          chat: readConfig(settings, 'community')?.url,
          ...readConfig(settings, 'remote'),
        },
        { headers: { 'Cache-Control': 'no-cache' } },
      ),
  },
  {
    method: 'POST',
    path: '/events',
    handle: (request, services) => {
      const user = findSender(request, services)
      const { events, ...common } = request.readJson(eventsRequest)
      const received = services.now().toISOString()
      const entries = events.map((event) => ({
        received,
        userId: user,
        ...common,
        ...event,
        properties: withEnglishIdeaName(event.properties),
      }))
      writeLog(services, 'events', entries)
      return new Response(null, { status: 204 })
    },
  },
  {
    method: 'POST',
    path: '/crashes',
    handle: (request, services) => {
      const user = findSender(request, services)
      const crash = request.readJson(crashRequest)
      const version = request.headers.get('client-version')?.slice(0, 100)
      const browser = request.headers.get('user-agent')?.slice(0, 300)
      const received = services.now().toISOString()
      writeLog(services, 'crashes', [{ received, userId: user, version, browser, ...crash }])
      return new Response(null, { status: 204 })
    },
  },
  {
    path: '/push/key',
    handle: (_request, { webPush }) => new Response(webPush.publicKey),
  },
  {
    /** Server-sent events for open pages. Each event contains a `PushMessage`. */
    path: '/push',
    handle: (request, { accounts, push }) => {
      const account = accounts.authenticate(request.headers.get('authorization'))
      const device = new URL(request.url).searchParams.get('device') ?? ''
      return new Response(
        push.openStream(accounts.getOrCreateUser(account), account, languageOf(request), device),
        {
          headers: {
            'Content-Type': 'text/event-stream',
            'Cache-Control': 'no-store',
            // Prevents reverse proxies from buffering the messages.
            'X-Accel-Buffering': 'no',
          },
        },
      )
    },
  },
]

/** The app sends names of ideas in the user's language. The log needs the same name for all languages. */
function withEnglishIdeaName(eventProperties: v.InferOutput<typeof properties>): typeof eventProperties {
  const idea = 'idea_name' in eventProperties && world().ideas.get(String(eventProperties.idea_id))
  return idea ? { ...eventProperties, idea_name: idea.title } : eventProperties
}

/**
 * Returns undefined without a valid token: the app also sends events and crash reports before the user has
 * signed in.
 */
function findSender(request: HttpRequest, { accounts, limits }: Services): string | undefined {
  let user: string | undefined
  try {
    user = accounts.getOrCreateUser(accounts.authenticate(request.headers.get('authorization')))
  } catch {
    user = undefined
  }
  limits.limitLogEntries(user ?? request.address)
  return user
}
