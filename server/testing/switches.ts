import { setTimeout as wait } from 'node:timers/promises'
import { GraphQLError } from 'graphql'
import * as v from 'valibot'
import type { Route } from '../http/router'

const fault = v.object({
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
  readonly #faults = new Map<string, v.InferOutput<typeof fault>>()

  /** How late all but the app's own files comes, in milliseconds, whatever else is switched. */
  constructor(private readonly delay: number) {}

  /** The server has done its work; the network takes its time. */
  async delayResponse(): Promise<void> {
    if (this.delay) await wait(this.delay)
  }

  async applyFault(operation: string | undefined): Promise<void> {
    const found = this.#faults.get(operation ?? '')
    if (!found || found.times <= 0) return
    found.times--
    await wait(found.delay)
    if (found.status || found.code)
      throw new GraphQLError('A test asked for this failure', {
        extensions: { code: found.code ?? 'TEST_FAULT', http: { status: found.status ?? 200 } },
      })
  }

  readonly routes: Route[] = [
    {
      method: 'POST',
      path: '/test/faults',
      handle: (request) => {
        const added = request.readJson(fault)
        this.#faults.set(added.operation, added)
        return done()
      },
    },
    {
      method: 'DELETE',
      path: '/test/faults',
      handle: () => {
        this.#faults.clear()
        return done()
      },
    },
    {
      // All tokens given out so far count as expired; refresh tokens stay good.
      method: 'POST',
      path: '/test/expire-tokens',
      handle: (_request, { accounts, now }) => {
        accounts.tokens.expireAll(now())
        return done()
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
        return done()
      },
    },
  ]
}

function done(): Response {
  return new Response(null, { status: 204 })
}
