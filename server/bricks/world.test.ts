import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { supportedLanguageCodes, translateName } from '../language'
import { matchIdea } from '../topics/ideas/match'
import { canBuild } from '../topics/puzzles/puzzle'
import { sumByPartNumber } from '../topics/parts/part'
import { createRecogniser } from './recognition'
import { genres } from './ideas'
import { colourFamilies, partGroups, themeLogo, world, type PartCount } from './world'

const { parts, colours, ideas, ideaGroups, themes, people, avatars, posts, albums } = world()
const hasPython = spawnSync('python3', ['--version']).status === 0
const pathOf = (path: string) => fileURLToPath(new URL(path, import.meta.url))
const countBricks = (parts: readonly PartCount[]) => parts.reduce((sum, { quantity }) => sum + quantity, 0)
const countByPartAndColour = (parts: readonly PartCount[]) => {
  const counts: Record<string, number> = {}
  for (const { part, colour, quantity } of parts)
    counts[`${part} ${colour}`] = (counts[`${part} ${colour}`] ?? 0) + quantity
  return counts
}

describe('the brick world', () => {
  it('uses the part groups, colour families and genres that the app knows', () => {
    const valuesOf = <T>(items: Iterable<T>, word: (item: T) => string) => new Set([...items].map(word))
    expect(valuesOf(parts.values(), ({ group }) => group)).toEqual(new Set(partGroups))
    expect(valuesOf(colours.values(), ({ family }) => family)).toEqual(new Set(colourFamilies))
    expect(valuesOf(ideas.values(), ({ genre }) => genre)).toEqual(new Set(genres))
    expect(valuesOf(ideaGroups, ({ genre }) => genre)).toEqual(new Set(genres))
  })

  it('has names of parts and colours that the app can translate', () => {
    const groups = [...parts.values()].flatMap(({ name, category, group }) => [name, category, group])
    for (const name of new Set([...groups, ...[...colours.values()].map(({ name }) => name)]))
      expect(translateName(name, 'ru'), name).toMatch(/[а-я]|^Technic$/i)
  })

  it('gives parts names and sizes by which users can tell them apart', () => {
    const sizes = new Map([...parts.values()].map(({ name, size }) => [name, size]))
    expect(sizes.size).toBe(parts.size)
    for (const [name, size] of sizes) expect(size, name).toMatch(/^\d+×\d+(×\d+)?$/)
    expect(Object.fromEntries(sizes)).toMatchObject({
      'Brick 1 x 2 x 2': '1×2×2',
      'Panel 1 x 2 x 1': '1×2',
      'Axle 3': '1×3',
      'Bar 4': '1×4',
      Pin: '1×2',
      'Gear 16 Teeth': '2×2',
      'Medium Wheel with Tyre': '3×3',
    })
  })

  it('lists exactly the parts that the pages of an idea add up to', () => {
    for (const idea of ideas.values()) {
      const used = idea.pages.flatMap((page) => page.parts)
      expect(countByPartAndColour(used), idea.slug).toEqual(countByPartAndColour(idea.parts))
      expect(countBricks(idea.parts), idea.slug).toBe(idea.partCount)
      for (const { part, colour } of idea.parts)
        expect([parts.has(part), colours.has(colour)], `${idea.slug}: ${part} ${colour}`).toEqual([
          true,
          true,
        ])
    }
  })

  it('refers only to existing themes, users and ideas', () => {
    const names = new Set(people.map(({ username }) => username))
    const themeNames = new Set(themes.map(({ name }) => name))
    const setNumbers = [...ideas.values()].flatMap(({ set }) => (set ? [set.number] : []))
    expect(new Set(setNumbers).size).toBe(setNumbers.length)
    for (const idea of ideas.values()) {
      if (idea.set) expect(themeNames, idea.slug).toContain(idea.set.theme)
      if (idea.author) expect(names, idea.slug).toContain(idea.author)
      for (const child of idea.children) expect(ideas.get(child)?.parent, idea.slug).toBe(idea.id)
    }
    for (const { username, follows } of people) {
      expect(follows).not.toContain(username)
      for (const followed of follows) expect(names).toContain(followed)
    }
    for (const { author, likedBy, ideaId } of posts) {
      for (const name of [author, ...likedBy]) expect(names).toContain(name)
      expect(ideas.get(ideaId)?.secret).toBe(false)
    }
    for (const { ideaId, rarity } of albums.flatMap(({ puzzles }) => puzzles)) {
      expect(ideas.get(ideaId)?.secret).toBe(true)
      expect(rarity.colour).toMatch(/^#[\dA-F]{6}$/)
    }
  })

  it('has a different picture for everything it shows', () => {
    const coloured = [...ideas.values()].flatMap((idea) =>
      [idea.parts, ...idea.pages.map((page) => page.parts)].flatMap((parts) =>
        sumByPartNumber(parts).map(({ picture }) => picture!),
      ),
    )
    const paths = new Set([
      ...avatars,
      ...[...parts.values(), ...people, ...posts].map(({ picture }) => picture),
      ...themes.flatMap((theme) => supportedLanguageCodes.map((language) => themeLogo(theme, language))),
      ...[...ideas.values()].flatMap(({ picture, pages }) => [picture, ...pages.map((page) => page.picture)]),
      ...albums.flatMap(({ puzzles }) => puzzles.flatMap(({ back }) => [back.active, back.inactive])),
      ...coloured,
    ])
    for (const { picture } of [...ideaGroups, ...themes]) expect(paths).toContain(picture)

    const missing = [...paths].filter((path) => !existsSync(pathOf(`../pictures/${path}`)))
    expect(missing).toEqual([])
    const pathsByContent = new Map<string, string>()
    const repeated = [...paths].filter((path) => {
      const content = readFileSync(pathOf(`../pictures/${path}`), 'base64')
      const isRepeated = pathsByContent.has(content)
      pathsByContent.set(content, path)
      return isRepeated
    })
    expect(repeated).toEqual([])
  })

  const runStudio = (script: string) =>
    spawnSync('python3', [pathOf(`../../tools/studio/${script}`)], { encoding: 'utf8' })

  it.skipIf(!hasPython)(
    'only has models that can be built',
    () => {
      const { status, stdout } = runStudio('check.py')
      expect(stdout.split('\n').filter((line) => line && !line.includes(': ok;'))).toEqual([])
      expect(status).toBe(0)
    },
    60_000,
  )

  it.skipIf(!hasPython)(
    'would notice models that cannot be built',
    () => expect(runStudio('check_test.py').stdout).toMatch(/^\d+ passed, 0 failed$/m),
    60_000,
  )
})

describe('a photographed pile', () => {
  const recogniser = createRecogniser()
  afterAll(() => recogniser.close())
  const samples = ['01', '02', '03', '04', 'demo']
  const recognised = new Map<string, ReturnType<typeof recogniser.recognise>>()
  beforeAll(() => {
    for (const name of samples)
      recognised.set(name, recogniser.recognise(readFileSync(pathOf(`samples/${name}.jpg`))))
  })

  const findBuildable = (bricks: readonly { part: string }[]) => {
    const stock = new Map<string, number>()
    for (const { part } of bricks) stock.set(part, (stock.get(part) ?? 0) + 1)
    const publicIdeas = [...ideas.values()].filter(({ secret }) => !secret)
    return {
      ideas: publicIdeas.filter((idea) => matchIdea(idea, stock, 'DRAFT').count >= idea.partCount * 0.8),
      puzzles: albums.flatMap(({ puzzles }) => puzzles).filter((puzzle) => canBuild(puzzle, stock)),
    }
  }

  it.each(samples)(
    'offers ideas and puzzles for its true bricks and for the recognised ones: %s',
    async (name) => {
      const { pieces: bricks } = JSON.parse(readFileSync(pathOf(`samples/${name}.json`), 'utf8'))
      for (const pile of [bricks, await recognised.get(name)!]) {
        const found = findBuildable(pile)
        expect(found.ideas.length).toBeGreaterThanOrEqual(10)
        expect(found.puzzles.length).toBeGreaterThanOrEqual(4)
      }
    },
    60_000,
  )

  it('offers larger models too for the demo photo', async () => {
    const larger = findBuildable(await recognised.get('demo')!).ideas.filter(
      ({ partCount }) => partCount > 20,
    )
    expect(larger.length).toBeGreaterThanOrEqual(3)
  }, 60_000)
})
