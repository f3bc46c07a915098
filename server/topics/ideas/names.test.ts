import { afterAll, beforeAll, expect, test } from 'vitest'
import { GetIdeasSearchCursorPockets } from '../../../src/features/ideas/search/operations.generated'
import de from '../../bricks/data/names/de.json'
import es from '../../bricks/data/names/es.json'
import fr from '../../bricks/data/names/fr.json'
import ru from '../../bricks/data/names/ru.json'
import zh from '../../bricks/data/names/zh.json'
import { world } from '../../bricks/world'
import type { LanguageCode } from '../../language'
import { TestClient, startTestServer, type TestServer } from '../../testing/test-server'
import { searchIdeas } from './search'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

test.each(Object.entries({ de, es, fr, ru, zh }))('every idea has a unique name in %s', (_code, names) => {
  const ideas = [...world().ideas.values()]
  expect(new Set(Object.keys(names.ideas))).toEqual(new Set(ideas.map(({ slug }) => slug)))
  expect(new Set(Object.keys(names.kinds))).toEqual(new Set(ideas.map(({ kind }) => kind)))
  const shown = ideas.filter(({ secret }) => !secret).map(({ slug }) => names.ideas[slug as 'duck'].trim())
  expect(shown).not.toContain('')
  expect(new Set(shown).size).toBe(shown.length)
})

test('English names use typographic apostrophes', () => {
  expect([...world().ideas.values()].filter(({ title }) => title.includes("'"))).toEqual([])
})

test.each<[LanguageCode, string, string]>([
  ['en', 'ducks', 'duck'],
  ['en', 'airplanes', 'plane'],
  ['en', 'firetruck', 'cat-rescue'],
  ['en', 'soccer', 'definitely-in'],
  ['en', 'H-041', 'low-tide'],
  ['de', 'Häuser', 'house'],
  ['de', 'duck', 'duck'],
  ['de', 'ein Hund', 'scottie'],
  ['de', 'tiere ente', 'duck'],
  ['de', 'hafen', 'low-tide'],
  ['es', 'aviones', 'plane'],
  ['fr', 'élans', 'antlers-are-for-drying'],
  ['ru', 'корабли', 'moat-included'],
  ['ru', 'утка', 'nobody-fed-the-duck'],
  ['zh', '鸭子', 'nobody-fed-the-duck'],
])('in %s "%s" finds %s', (language, text, slug) => {
  expect(searchIdeas(text, false, language).map((idea) => idea.slug)).toContain(slug)
})

test('ideas with the word in their name come before others of that kind', () => {
  const found = searchIdeas('katze', false, 'de').map(({ slug }) => slug)
  expect(found.indexOf('cat-taxi')).toBeLessThan(found.indexOf('collar-says-tiger'))
  expect(searchIdeas('qwertz', false, 'de')).toEqual([])
})

test('ideas are named in the language of the user', async () => {
  const { url, token } = await server.signIn()
  const variables = { query: 'fed duck', cursor: '', pageSize: 1, width: 300, setsOnly: false }
  const names = await Promise.all(
    ['en', 'ru', 'pt-BR'].map(async (language) => {
      const response = await new TestClient(url, token, language).request(
        GetIdeasSearchCursorPockets,
        variables,
      )
      return response.pom_set_search_cursor!.edges[0]!.name
    }),
  )
  expect(names).toEqual(['Nobody Fed the Duck', 'Утку забыли покормить', 'Nobody Fed the Duck'])
})
