import {
  GraphQLError,
  Kind,
  type FragmentDefinitionNode,
  type SelectionSetNode,
  type ValidationRule,
} from 'graphql'

/**
 * A little more than the app itself asks for. Depth weighs most: sets name their items and items their set,
 * so that every two levels multiply the answer. So would a list of thousands in each of thousands.
 */
const most = { depth: 12, fields: 400, rootFields: 10, lists: 4, pagedLevels: 1 }

/** The app's longest document has a third of it. */
export const maxTokens = 3000
/** In characters. */
const longestDocument = 50_000
/** As many parts as a pile may have. */
const longestList = 5000

/** Before anything is done with what a client sent. */
export function checkSize({ query, variables }: { query?: string; variables?: unknown }): void {
  if ((query?.length ?? 0) > longestDocument || hasLongList(variables)) throw tooMuch()
}

function hasLongList(value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return false
  if (Array.isArray(value) && value.length > longestList) return true
  return Object.values(value).some(hasLongList)
}

function tooMuch(): GraphQLError {
  return new GraphQLError('This operation asks for too much at once', { extensions: { code: 'TOO_COMPLEX' } })
}

interface Measure {
  depth: number
  fields: number
  /** Paged ones. */
  lists: number
  /** How deep these lie in each other. */
  pagedLevels: number
}

const nothing: Measure = { depth: 0, fields: 0, lists: 0, pagedLevels: 0 }

/** Refuses documents that would make the server work without end. */
export const limitRule: ValidationRule = (context) => {
  const fragments = new Map<string, Measure>()
  const open = new Set<string>()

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
          lists: inner.lists + list,
          pagedLevels: inner.pagedLevels + list,
        }
      } else if (selection.kind === Kind.INLINE_FRAGMENT) inner = measure(selection.selectionSet)
      else inner = measureFragment(context.getFragment(selection.name.value))
      total.depth = Math.max(total.depth, inner.depth)
      total.pagedLevels = Math.max(total.pagedLevels, inner.pagedLevels)
      total.fields += inner.fields
      total.lists += inner.lists
    }
    return total
  }

  function measureFragment(fragment: FragmentDefinitionNode | null | undefined): Measure {
    if (!fragment) return nothing
    const name = fragment.name.value
    const known = fragments.get(name)
    if (known) return known
    // Another rule refuses circles.
    if (open.has(name)) return nothing
    open.add(name)
    const measured = measure(fragment.selectionSet)
    fragments.set(name, measured)
    return measured
  }

  return {
    OperationDefinition(operation) {
      const found = {
        ...measure(operation.selectionSet),
        rootFields: operation.selectionSet.selections.length,
      }
      const names = Object.keys(most) as (keyof typeof most)[]
      if (names.some((name) => found[name] > most[name])) context.reportError(tooMuch())
    },
  }
}
