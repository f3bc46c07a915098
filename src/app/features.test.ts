import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, relative, sep } from 'node:path'
import { expect, it } from 'vitest'

const folder = join(import.meta.dirname, '../features')

/** The features that each one uses. `developer` shows them all, and tests may look anywhere. */
function usedFeatures(): ReadonlyMap<string, ReadonlySet<string>> {
  const used = new Map<string, Set<string>>()
  for (const file of readdirSync(folder, { recursive: true, encoding: 'utf8' })) {
    if (!/\.tsx?$/.test(file) || /\.test\.|^developer/.test(file)) continue
    const [feature] = file.split(sep)
    const code = readFileSync(join(folder, file), 'utf8')
    for (const [, path] of code.matchAll(/(?:from |import\()'(\.[^']+)'/g)) {
      const [other] = relative(folder, join(folder, dirname(file), path!)).split(sep)
      if (other !== '..' && other !== feature)
        used.set(feature!, (used.get(feature!) ?? new Set()).add(other!))
    }
  }
  return used
}

it('no feature uses another that uses it, however far around', () => {
  const used = usedFeatures()
  expect(used.size).toBeGreaterThan(5)
  const findCircle = (way: readonly string[]): readonly string[] | undefined => {
    const last = way.at(-1)!
    if (way.indexOf(last) < way.length - 1) return way
    for (const next of used.get(last) ?? []) {
      const circle = findCircle([...way, next])
      if (circle) return circle
    }
    return undefined
  }
  for (const feature of used.keys()) expect(findCircle([feature])?.join(' → ')).toBeUndefined()
})
