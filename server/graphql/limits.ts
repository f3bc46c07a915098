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
const most = { depth: 12, fields: 400, rootFields: 10, pagedLevels: 1 }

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
  pagedLevels: number
}

/** Refuses documents that would make the server work without end. */
export const limitRule: ValidationRule = (context) => {
  const fragments = new Map<string, Measure>()
  const open = new Set<string>()

  function measure(selections: SelectionSetNode | undefined): Measure {
    const total: Measure = { depth: 0, fields: 0, pagedLevels: 0 }
    for (const selection of selections?.selections ?? []) {
      let inner: Measure
      if (selection.kind === Kind.FIELD) {
        inner = measure(selection.selectionSet)
        const paged = selection.arguments?.some((argument) => argument.name.value === 'first')
        inner = {
          depth: inner.depth + 1,
          fields: inner.fields + 1,
          pagedLevels: inner.pagedLevels + (paged ? 1 : 0),
        }
      } else if (selection.kind === Kind.INLINE_FRAGMENT) inner = measure(selection.selectionSet)
      else inner = measureFragment(context.getFragment(selection.name.value))
      total.depth = Math.max(total.depth, inner.depth)
      total.pagedLevels = Math.max(total.pagedLevels, inner.pagedLevels)
      total.fields += inner.fields
    }
    return total
  }

  function measureFragment(fragment: FragmentDefinitionNode | null | undefined): Measure {
    const nothing = { depth: 0, fields: 0, pagedLevels: 0 }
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
      const { depth, fields, pagedLevels } = measure(operation.selectionSet)
      const isTooMuch =
        depth > most.depth ||
        fields > most.fields ||
        pagedLevels > most.pagedLevels ||
        operation.selectionSet.selections.length > most.rootFields
      if (isTooMuch) context.reportError(tooMuch())
    },
  }
}
