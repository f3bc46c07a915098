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

/** In characters, as far as they can be told before they are written. A pile of 5000 parts needs 4 million. */
const maxResponseLength = 5_000_000
/** Of a field: its value, mostly short, and what stands around it. */
const fieldLength = 20
/** A list that is longer takes more than a turn. */
const longList = 10_000

type Operation = Pick<Context, 'address' | 'account' | 'isDisconnected'>

/** The answer to one operation. */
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

const answers = new WeakMap<object, ResponseTask>()

/** `operation`: its context, which is its own. */
export function responseTaskOf(operation: Operation): ResponseTask {
  const known = answers.get(operation)
  if (known) return known
  const answer = new ResponseTask(operation)
  answers.set(operation, answer)
  return answer
}

/**
 * Bounds every answer while it is made: lists and documents are measured before they are written, whatever the query
 * says about their length and however deep they lie. Long answers are made in turns, between which others get theirs.
 */
export function limitResponses(schema: GraphQLSchema): GraphQLSchema {
  for (const type of Object.values(schema.getTypeMap()))
    if ('getInterfaces' in type)
      for (const field of Object.values(type.getFields()))
        if (type === schema.getQueryType() || /^\[|^JSONString/.test(String(field.type)))
          field.resolve = bounded(field.resolve ?? defaultFieldResolver)
  return schema
}

function bounded(
  resolve: GraphQLFieldResolver<unknown, Operation>,
): GraphQLFieldResolver<unknown, Operation> {
  return (source, args, operation, info) => {
    const answer = responseTaskOf(operation)
    const measure = (value: unknown) => {
      if (typeof value !== 'string' && !Array.isArray(value)) return value
      const length = value.length * (typeof value === 'string' ? 1 : entryLength(info))
      answer.length += length
      // Nobody gets this answer: what is left of it costs nothing.
      if (answer.isGivenUp) return value.slice(0, 0)
      if (typeof value === 'string') return value
      return length > longList || answer.isSliceOver ? inSlices(value, answer) : value
    }
    const find = () => {
      if (answer.isGivenUp) return null
      const found = resolve(source, args, operation, info)
      return found instanceof Promise ? found.then(measure) : measure(found)
    }
    const findLater = async () => {
      while (answer.isSliceOver) await answer.nextSlice()
      return find()
    }
    return answer.isSliceOver ? findLater() : find()
  }
}

async function* inSlices(entries: readonly unknown[], answer: ResponseTask) {
  for (const entry of entries) {
    while (answer.isSliceOver) await answer.nextSlice()
    if (answer.isGivenUp) return
    yield entry
  }
}

const lengths = new WeakMap<SelectionSetNode, number>()

/** Of one entry of a list, with all that lies in it. */
function entryLength({ fieldNodes, fragments }: GraphQLResolveInfo): number {
  const lengthOf = (set: SelectionSetNode | undefined): number => {
    if (!set) return fieldLength
    let length = lengths.get(set)
    if (length !== undefined) return length
    length = 0
    for (const selection of set.selections)
      if (selection.kind === Kind.FIELD)
        length += (selection.alias ?? selection.name).value.length + lengthOf(selection.selectionSet)
      else if (selection.kind === Kind.INLINE_FRAGMENT) length += lengthOf(selection.selectionSet)
      else length += lengthOf(fragments[selection.name.value]?.selectionSet)
    lengths.set(set, length)
    return length
  }
  return fieldNodes.reduce((sum, node) => sum + lengthOf(node.selectionSet), 0)
}
