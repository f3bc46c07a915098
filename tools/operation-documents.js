// Plugin for the code generator. It writes each GraphQL operation as a plain object with its name, text and
// types. Every folder gets its own file, so that a page loads only the operations that it needs.
import { relative, dirname } from 'node:path/posix'
import { Kind, print, stripIgnoredCharacters, visit } from 'graphql'

const typeName = { kind: Kind.FIELD, name: { kind: Kind.NAME, value: '__typename' } }

/** Adds `__typename` to every selection, so that responses contain the types of their objects. */
export function transform({ documents }) {
  const addTypeName = (selectionSet) => ({
    ...selectionSet,
    selections: [...selectionSet.selections, typeName],
  })
  return documents.map((file) => ({
    ...file,
    document: visit(file.document, { SelectionSet: { leave: addTypeName } }),
  }))
}

export function plugin(schema, documents, config, { outputFile }) {
  const definitions = documents.flatMap(({ document }) => document.definitions)
  const fragments = new Map(
    definitions.filter((d) => d.kind === 'FragmentDefinition').map((d) => [d.name.value, d]),
  )
  const operations = definitions.filter((d) => d.kind === 'OperationDefinition')
  const apiFolder = relative(dirname(outputFile), 'src/core/api') || '.'
  const apiPath = apiFolder.startsWith('.') ? apiFolder : `./${apiFolder}`

  const types = operations.flatMap(({ name, operation }) => {
    const type = name.value + (operation === 'query' ? 'Query' : 'Mutation')
    return [type, `${type}Variables`]
  })
  const declarations = operations.map((definition) => {
    const name = definition.name.value
    const type = name + (definition.operation === 'query' ? 'Query' : 'Mutation')
    const parts = [definition, ...usedFragments(definition, fragments)]
    const text = stripIgnoredCharacters(parts.map(print).join('\n'))
    return `export const ${name}: Operation<${type}, ${type}Variables> = {\n  name: '${name}',\n  text: ${JSON.stringify(text)},\n}`
  })

  return [
    `import type { Operation } from '${apiPath}/operation'`,
    `import type { ${types.join(', ')} } from '${apiPath}/types.generated'`,
    ...declarations,
  ].join('\n\n')
}

function usedFragments(definition, fragments, collected = new Set()) {
  visit(definition, {
    FragmentSpread({ name }) {
      const fragment = fragments.get(name.value)
      if (!fragment || collected.has(fragment)) return
      collected.add(fragment)
      usedFragments(fragment, fragments, collected)
    },
  })
  return collected
}
