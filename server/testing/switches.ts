import { setTimeout as wait } from 'node:timers/promises'
import { GraphQLError } from 'graphql'
import * as v from 'valibot'
import type { Route } from '../http/router'

const faultSchema = v.object({
  /** The name of a GraphQL operation. */
  operation: v.string(),
  /** In milliseconds. */
  delay: v.optional(v.number(), 0),
  /** The HTTP status of the answer; without it and without a code the operation only waits. */
  status: v.optional(v.number()),
  /** What the error tells in `extensions.code`. */
  code: v.optional(v.string()),
  /** How often; without it until the faults are cleared. */
  times: v.optional(v.number(), Infinity),
})

/** Lets tests see what a slow or failing server does to the app. Only there with TEST_SWITCHES=1. */
export class TestSwitches {
  readonly #faults = new Map<string, v.InferOutput<typeof faultSchema>>()

  /** How late all but the app's own files comes, in milliseconds, whatever else is switched. */
  constructor(private readonly delayMs: number) {}

  /** The server has done its work; the network takes its time. */
  async delayResponse(): Promise<void> {
    if (this.delayMs) await wait(this.delayMs)
  }

  async applyFault(operation: string | undefined): Promise<void> {
    const fault = this.#faults.get(operation ?? '')
    if (!fault || fault.times <= 0) return
    fault.times--
    await wait(fault.delay)
    if (fault.status || fault.code)
      throw new GraphQLError('This failure was requested by a test', {
        extensions: { code: fault.code ?? 'TEST_FAULT', http: { status: fault.status ?? 200 } },
      })
  }

  readonly routes: Route[] = [
    {
      method: 'POST',
      path: '/test/faults',
      handle: (request) => {
        const fault = request.readJson(faultSchema)
        this.#faults.set(fault.operation, fault)
        return emptyResponse()
      },
    },
    {
      method: 'DELETE',
      path: '/test/faults',
      handle: () => {
        this.#faults.clear()
        return emptyResponse()
      },
    },
    {
      // All tokens given out so far count as expired; refresh tokens stay good.
      method: 'POST',
      path: '/test/expire-tokens',
      handle: (_request, { accounts, now }) => {
        accounts.tokens.expireAll(now())
        return emptyResponse()
      },
    },
    {
      // The caller's account begins anew with its next request.
      method: 'POST',
      path: '/test/reset-user',
      handle: async (request, { accounts, db, photos }) => {
        const user = accounts.getOrCreateUser(accounts.authenticate(request.headers.get('authorization')))
        db.run('delete from users where id = ?', user)
        await photos.removeUnreferenced()
        return emptyResponse()
      },
    },
  ]
}

function emptyResponse(): Response {
  return new Response(null, { status: 204 })
}
