import { readFileSync } from 'node:fs'
import { getOperationAST, GraphQLError, GraphQLString } from 'graphql'
import { createSchema, createYoga, isAsyncIterable, type Plugin } from 'graphql-yoga'
import { AuthError } from '../auth/errors'
import type { Context } from '../context'
import type { HttpRequest } from '../http/request'
import type { Route } from '../http/router'
import { languageOf } from '../language'
import type { Services } from '../services'
import type { TestSwitches } from '../testing/switches'
import { readPartsVersions } from '../topics/parts/changes'
import type { Topic } from '../topics/topic'
import { responseTaskOf, limitResponses } from './response-size'
import { allowedDocuments } from './allowed-documents'
import { OperationQueues } from './operation-queues'
import { assertOperationSize, isTooComplex, truncateError, tooComplexError } from './operation-size'

/** Enough for a photo of 20 MB in Base64. */
const maxBodyBytes = 28 * 1024 * 1024

/** Accepts only strings. By default, custom scalars of a schema accept any value. */
const stringScalar = { __parseValue: GraphQLString.parseValue, __parseLiteral: GraphQLString.parseLiteral }
const scalars = { UUID: stringScalar, JSONString: stringScalar, DateTime: stringScalar }

export function graphqlRoute(services: Services, topics: readonly Topic[], switches?: TestSwitches): Route {
  const yoga = createYoga<Context, object>({
    schema: limitResponses(
      createSchema<Context>({
        typeDefs: readFileSync(new URL('../schema.graphql', import.meta.url), 'utf8'),
        resolvers: [scalars, ...topics.flatMap((topic) => topic.resolvers ?? [])],
      }),
    ),
    graphqlEndpoint: '/graphql',
    multipart: false,
    graphiql: false,
    landingPage: false,
    cors: false,
    logging: false,
    maskedErrors: { maskError },
    plugins: [
      switches ? testFaults(switches) : documentAllowlist(allowedDocuments(services.db)),
      limitSizes,
      truncateErrors,
      addPartsVersion,
    ],
  })

  const queues = new OperationQueues()
  // Photos have queues of their own, so that other operations don't wait until bricks are recognised.
  const photoQueues = new OperationQueues()
  return {
    method: 'POST',
    path: '/graphql',
    largeBody: {
      maxBytes: maxBodyBytes,
      accountOf: (request) => {
        const account = authenticate(request, services)
        return typeof account === 'string' ? account : undefined
      },
    },
    handle: async (request) => {
      const account = authenticate(request, services)
      if (typeof account !== 'string') return account
      const { operation, photo } = request.readOperation()
      if (isTooComplex(operation)) return errorResponse(tooComplexError())
      const yogaRequest = {
        method: 'POST',
        headers: { accept: 'application/json', 'content-type': 'application/json' },
        body: operation.toString(),
      }
      const context = {
        ...services,
        account,
        userId: services.accounts.getOrCreateUser(account),
        origin: new URL(request.url).origin,
        language: languageOf(request),
        address: request.address,
        isDisconnected: request.isDisconnected,
        photo,
      }
      return (photo ? photoQueues : queues).run(context.userId, request.address, async () =>
        yoga.fetch(request.url, yogaRequest, context),
      )
    },
  }
}

/** Returns the account of the request, or an error response if its token is invalid. */
function authenticate(request: HttpRequest, { accounts }: Services): string | Response {
  try {
    return accounts.authenticate(request.headers.get('authorization'))
  } catch (error) {
    if (!(error instanceof AuthError)) throw error
    return errorResponse(new GraphQLError(error.message, { extensions: { code: error.code } }))
  }
}

/** Returns the error in the format of a failed GraphQL operation, where the app looks for the error code. */
function errorResponse(error: GraphQLError): Response {
  return Response.json({ errors: [error] })
}

/** Rejects all operations that the app doesn't have, as some could keep the server busy for long. */
function documentAllowlist(allowed: ReadonlySet<string>): Plugin {
  return {
    onParams: ({ params }) => {
      if (!allowed.has(params.query ?? ''))
        throw new GraphQLError('The app has no such operation', {
          extensions: { code: 'UNKNOWN_OPERATION' },
        })
    },
  }
}

const limitSizes: Plugin<Context> = {
  onParams: ({ params }) => assertOperationSize(params),
  onExecute: ({ args }) => {
    const task = responseTaskOf(args.contextValue)
    return {
      onExecuteDone: ({ setResult }) => {
        if (task.isGivenUp) setResult({ errors: [tooComplexError()] })
      },
    }
  },
}

const truncateErrors: Plugin = {
  onExecutionResult: ({ result, setResult }) => {
    if (result && 'errors' in result && result.errors)
      setResult({ ...result, errors: result.errors.map(truncateError) })
  },
}

/**
 * Adds the versions of the user's bricks in each source to the response, so that the app can detect stale
 * cached responses.
 */
const addPartsVersion: Plugin<Context> = {
  onExecute: ({ args }) => {
    const readVersions = () => readPartsVersions(args.contextValue)
    // A query reads the versions before it runs, because its response may lack changes that are made
    // meanwhile. A mutation reads them afterwards, to include its own change.
    const versionsBefore =
      getOperationAST(args.document, args.operationName)?.operation === 'query' ? readVersions() : undefined
    return {
      onExecuteDone: ({ result, setResult }) => {
        if (!isAsyncIterable(result))
          setResult({ ...result, extensions: { parts: versionsBefore ?? readVersions() } })
      },
    }
  },
}

function testFaults(switches: TestSwitches): Plugin {
  return {
    onExecute: async ({ args }) =>
      switches.applyFault(getOperationAST(args.document, args.operationName)?.name?.value),
  }
}

/**
 * Returns an error unchanged if it is meant for the client. Logs other errors, without the client's input,
 * and replaces them with a general message.
 */
function maskError(error: unknown): Error {
  const original = isGraphQLError(error) ? error.originalError : error
  if (isGraphQLError(error) && (!original || isGraphQLError(original))) return error
  const path = isGraphQLError(error) ? error.path : undefined
  if (original instanceof AuthError)
    return new GraphQLError(original.message, { extensions: { code: original.code } })
  console.error(`GraphQL${path ? ` at ${path.join('.')}` : ''}:`, original)
  return new GraphQLError('Something went wrong', { path, extensions: { code: 'INTERNAL_SERVER_ERROR' } })
}

/**
 * Compares the name, because `instanceof` fails if the package is loaded twice, as an ES module and as
 * CommonJS.
 */
function isGraphQLError(error: unknown): error is GraphQLError {
  return error instanceof Error && error.name === 'GraphQLError'
}
