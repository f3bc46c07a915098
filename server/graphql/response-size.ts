import {
  defaultFieldResolver,
  Kind,
  type GraphQLFieldResolver,
  type GraphQLResolveInfo,
  type GraphQLSchema,
  type SelectionSetNode,
} from 'graphql'
import type { Context } from '../context'
import { TimeSlicedTask } from '../time-sliced-task'

/** In characters, estimated before the response is written. A scan of 5,000 bricks needs 7.9 million. */
const maxResponseLength = 8_000_000
/** Estimated length of a field without its name: the value and the punctuation around it. */
const typicalFieldLength = 20
/** Lists with more characters are written in several time slices. */
const minSlicedLength = 10_000

type Operation = Pick<Context, 'address' | 'account' | 'isDisconnected'>

/** Time slices and estimated length of the response to one operation. */
class ResponseTask extends TimeSlicedTask {
  length = 0

  constructor(private readonly operation: Operation) {
    super(operation)
  }

  /** Whether nobody will receive this response: it is too long, or the client has disconnected. */
  get isGivenUp(): boolean {
    return this.length > maxResponseLength || this.operation.isDisconnected()
  }
}

const tasks = new WeakMap<object, ResponseTask>()

/**
 * Returns the task that counts the size of an operation's response. `operation`: the GraphQL context, which
 * is a separate object for each operation.
 */
export function responseTaskOf(operation: Operation): ResponseTask {
  const existing = tasks.get(operation)
  if (existing) return existing
  const task = new ResponseTask(operation)
  tasks.set(operation, task)
  return task
}

/**
 * Measures lists and JSON documents before they are written, and empties them once the response is too long.
 * Long responses are created in time slices, between which the server handles other requests.
 */
export function limitResponses(schema: GraphQLSchema): GraphQLSchema {
  for (const type of Object.values(schema.getTypeMap()))
    if ('getInterfaces' in type)
      for (const field of Object.values(type.getFields()))
        if (type === schema.getQueryType() || /^\[|^JSONString/.test(String(field.type)))
          field.resolve = limitResolver(field.resolve ?? defaultFieldResolver)
  return schema
}

function limitResolver(
  resolve: GraphQLFieldResolver<unknown, Operation>,
): GraphQLFieldResolver<unknown, Operation> {
  return (source, args, operation, info) => {
    const task = responseTaskOf(operation)
    const measure = (value: unknown) => {
      if (typeof value !== 'string' && !Array.isArray(value)) return value
      const length = value.length * (typeof value === 'string' ? 1 : entryLength(info))
      task.length += length
      // The client won't receive this response, so the rest of it is left out.
      if (task.isGivenUp) return value.slice(0, 0)
      if (typeof value === 'string') return value
      return length > minSlicedLength || task.isSliceOver ? inSlices(value, task) : value
    }
    const resolveNow = () => {
      if (task.isGivenUp) return null
      const result = resolve(source, args, operation, info)
      return result instanceof Promise ? result.then(measure) : measure(result)
    }
    const resolveLater = async () => {
      while (task.isSliceOver) await task.nextSlice()
      return resolveNow()
    }
    return task.isSliceOver ? resolveLater() : resolveNow()
  }
}

async function* inSlices(entries: readonly unknown[], task: ResponseTask) {
  for (const entry of entries) {
    while (task.isSliceOver) await task.nextSlice()
    if (task.isGivenUp) return
    yield entry
  }
}

const lengthCache = new WeakMap<SelectionSetNode, number>()

/** Estimates the length of one list entry, including its nested fields. */
function entryLength({ fieldNodes, fragments }: GraphQLResolveInfo): number {
  const lengthOf = (selectionSet: SelectionSetNode | undefined): number => {
    if (!selectionSet) return typicalFieldLength
    let length = lengthCache.get(selectionSet)
    if (length !== undefined) return length
    length = 0
    for (const selection of selectionSet.selections)
      if (selection.kind === Kind.FIELD)
        length += (selection.alias ?? selection.name).value.length + lengthOf(selection.selectionSet)
      else if (selection.kind === Kind.INLINE_FRAGMENT) length += lengthOf(selection.selectionSet)
      else length += lengthOf(fragments[selection.name.value]?.selectionSet)
    lengthCache.set(selectionSet, length)
    return length
  }
  return fieldNodes.reduce((sum, node) => sum + lengthOf(node.selectionSet), 0)
}
