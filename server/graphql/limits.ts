import {
  GraphQLError,
  Kind,
  OperationTypeNode,
  type DocumentNode,
  type FragmentDefinitionNode,
  type SelectionSetNode,
} from 'graphql'

/**
 * A little more than the app itself asks for. Depth weighs most: sets name their items and items their set,
 * so that every two levels multiply the answer. So would a list of thousands in each of thousands.
 */
const most = { depth: 12, fields: 400, rootFields: 10, lists: 4, pagedLevels: 1 }

/** The app's longest document has a third of it. */
export const maxTokens = 3000
/** In characters, of a document and of all else but photos: what is searched for comes back in cursors. */
export const longestText = 50_000
/** As many parts as a pile may have. */
const longestList = 5000

/** In characters, of all that an error says. */
const longestError = 1000

/** In bytes, and in commas and brackets: thousands of changed parts have less. */
const longestOperation = 4_000_000
const mostMarks = 200_000

/** Whether reading a request would take long. */
export function isEndless(json: Buffer): boolean {
  if (json.length > longestOperation) return true
  let marks = 0
  for (const mark of [',', '[', '{'])
    for (let at = json.indexOf(mark); at >= 0; at = json.indexOf(mark, at + 1))
      if (++marks > mostMarks) return true
  return false
}

/** Before anything is done with what a client sent. */
export function checkSize({ query, variables }: { query?: string; variables?: unknown }): void {
  if ((query?.length ?? 0) > longestText || isLong(variables)) throw tooMuch()
}

function isLong(value: unknown): boolean {
  if (typeof value === 'string') return value.length > longestText
  if (typeof value !== 'object' || value === null) return false
  if (Array.isArray(value) && value.length > longestList) return true
  return Object.values(value).some(isLong)
}

/** Errors quote what a client sent, each of them all of it. */
export function shorten(error: GraphQLError): GraphQLError {
  const { message, path, extensions } = error
  if (message.length <= longestError) return error
  return new GraphQLError(`${message.slice(0, longestError)}…`, { path, extensions })
}

export function tooMuch(): GraphQLError {
  return new GraphQLError('This operation asks for too much at once', { extensions: { code: 'TOO_COMPLEX' } })
}

interface Measure {
  depth: number
  fields: number
  /** Those on the first level. */
  rootFields: number
  /** Paged ones. */
  lists: number
  /** How deep these lie in each other. */
  pagedLevels: number
}

const nothing: Measure = { depth: 0, fields: 0, rootFields: 0, lists: 0, pagedLevels: 0 }

/** Whether a document would make the server work without end, were it only to see whether it is well formed. */
export function isTooComplex({ definitions }: DocumentNode): boolean {
  const fragments = new Map<string, FragmentDefinitionNode>()
  for (const definition of definitions)
    if (definition.kind === Kind.FRAGMENT_DEFINITION) fragments.set(definition.name.value, definition)
  const measured = new Map<string, Measure>()

  function measure(selections: SelectionSetNode | undefined): Measure {
    const total = { ...nothing }
    for (const selection of selections?.selections ?? []) {
      let inner: Measure
      if (selection.kind === Kind.FIELD) {
        inner = measure(selection.selectionSet)
        const list = selection.arguments?.some((argument) => argument.name.value === 'first') ? 1 : 0
        inner = {
          depth: inner.depth + 1,
          fields: inner.fields + 1,
          rootFields: selection.name.value === '__typename' ? 0 : 1,
          lists: inner.lists + list,
          pagedLevels: inner.pagedLevels + list,
        }
      } else if (selection.kind === Kind.INLINE_FRAGMENT) inner = measure(selection.selectionSet)
      else inner = measureFragment(selection.name.value)
      total.depth = Math.max(total.depth, inner.depth)
      total.pagedLevels = Math.max(total.pagedLevels, inner.pagedLevels)
      total.fields += inner.fields
      total.rootFields += inner.rootFields
      total.lists += inner.lists
    }
    return total
  }

  function measureFragment(name: string): Measure {
    let found = measured.get(name)
    if (!found) {
      // Those that lie within themselves are refused later.
      measured.set(name, nothing)
      found = measure(fragments.get(name)?.selectionSet)
      measured.set(name, found)
    }
    return found
  }

  const names = Object.keys(most) as (keyof typeof most)[]
  return definitions.some((definition) => {
    if (definition.kind !== Kind.OPERATION_DEFINITION) return false
    const found = measure(definition.selectionSet)
    // Changes are made one at a time, each within its own bounds.
    const isChange = definition.operation === OperationTypeNode.MUTATION
    return names.some((name) => found[name] > most[name]) || (isChange && found.rootFields > 1)
  })
}
