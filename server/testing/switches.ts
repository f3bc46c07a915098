import { setTimeout as wait } from 'node:timers/promises'
import { GraphQLError } from 'graphql'
import * as v from 'valibot'
import type { Route } from '../http/router'

const faultSchema = v.object({
  /** Name of a GraphQL operation. */
  operation: v.string(),
  /** Delay in milliseconds. */
  delay: v.optional(v.number(), 0),
  /** HTTP status of the error. Without `status` and `code` the operation is only delayed. */
  status: v.optional(v.number()),
  /** Value of `extensions.code` in the error. */
  code: v.optional(v.string()),
  /** How many requests are affected; all if it is missing. */
  times: v.optional(v.number(), Infinity),
})

/** Lets tests simulate a slow or failing server. Only available with TEST_SWITCHES=1. */
export class TestSwitches {
  readonly #faults = new Map<string, v.InferOutput<typeof faultSchema>>()

  /** `delayMs`: delay of all responses except the app's files. */
  constructor(private readonly delayMs: number) {}

  /** Simulates a slow network: delays the response after the server has created it. */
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
      // Makes all existing tokens expire. Refresh tokens stay valid.
      method: 'POST',
      path: '/test/expire-tokens',
      handle: (_request, { accounts, now }) => {
        accounts.tokens.expireAll(now())
        return emptyResponse()
      },
    },
  ]
}

function emptyResponse(): Response {
  return new Response(null, { status: 204 })
}
