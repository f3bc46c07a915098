import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, relative, sep } from 'node:path'
import { expect, it } from 'vitest'

const folder = join(import.meta.dirname, '../features')

/**
 * Returns the features that each feature imports. Skips `developer` and tests, which may import all features.
 */
function findDependencies(): ReadonlyMap<string, ReadonlySet<string>> {
  const result = new Map<string, Set<string>>()
  for (const file of readdirSync(folder, { recursive: true, encoding: 'utf8' })) {
    if (!/\.tsx?$/.test(file) || /\.test\.|^developer/.test(file)) continue
    const [feature] = file.split(sep)
    const code = readFileSync(join(folder, file), 'utf8')
    for (const [, path] of code.matchAll(/(?:from |import\()'(\.[^']+)'/g)) {
      const [dependency] = relative(folder, join(folder, dirname(file), path!)).split(sep)
      if (dependency !== '..' && dependency !== feature)
        result.set(feature!, (result.get(feature!) ?? new Set()).add(dependency!))
    }
  }
  return result
}

it('features have no circular dependencies', () => {
  const dependencies = findDependencies()
  expect(dependencies.size).toBeGreaterThan(5)
  const findCycle = (path: readonly string[]): readonly string[] | undefined => {
    const last = path.at(-1)!
    if (path.indexOf(last) < path.length - 1) return path
    for (const next of dependencies.get(last) ?? []) {
      const cycle = findCycle([...path, next])
      if (cycle) return cycle
    }
    return undefined
  }
  for (const feature of dependencies.keys()) expect(findCycle([feature])?.join(' → ')).toBeUndefined()
})
