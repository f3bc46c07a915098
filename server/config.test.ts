import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { checkConfig, readConfig, type ConfigName } from './config'
import { readSettings } from './settings'

let folder: string
const consoleError = vi.spyOn(console, 'error').mockImplementation(() => {})
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'config-test-'))
  mkdirSync(join(folder, 'config'))
  consoleError.mockClear()
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))
afterAll(() => consoleError.mockRestore())

const write = (file: string, content: string) => writeFileSync(join(folder, 'config', file), content)
const settings = () => readSettings({ DATA_DIR: folder }, [])

test.each([
  ['version-gate.json', '{"block_type":"UPDATE","before-build":5}', '"before_build" is missing'],
  ['version-gate.json', '{"block_type":"DISABLE","befor_build":5}', 'no setting "befor_build"'],
  ['version-gate.json', '{"block_type":"UPDATE","before_build":1790000000}', 'not seconds'],
  ['limits.json', '{"accounts":"2"}', '"accounts" must be number, not "2"'],
  ['limits.json', '{"acounts":2}', 'no setting "acounts"'],
  ['sign-in.json', '{"google":{},}', 'Invalid JSON'],
  ['sign-in.json', '{"gogle":{}}', 'no setting "gogle"'],
  ['remote.json', '{"scan_config_variation":1}', '"scan_config_variation" must be string, not 1'],
  ['community.json', '{"url":"example.org"}', '"url"'],
  ['bad_scan_config.json', '{"single_scan_angle":{"max":"5"}}', '"single_scan_angle.max" must be number'],
  ['limit.json', '{}', 'not a known setting'],
  ['sign-in.json.txt', '{}', 'not a known setting'],
])('a mistake in %s is logged at the start, and the file is ignored: %s', (file, content, expected) => {
  write(file, content)
  checkConfig(settings())
  expect(consoleError.mock.calls.flat()).toEqual([expect.stringContaining(expected)])
  expect(consoleError.mock.lastCall![0]).toContain(file)
  expect(readConfig(settings(), file.replace('.json', '') as ConfigName)).toBeUndefined()
})

const provider =
  '{"authorize":"https://a.org/","token":"https://a.org/","user":"https://a.org/","client_id":"1","client_secret":"2"}'

/**
 * The settings are written as text, like the files of operators. This test therefore fails if a setting is
 * renamed in the code, which would break those files.
 */
test.each([
  [
    'version-gate',
    '{"block_type":"UPDATE","before_build":5,"title":"New","message":"Update","image_url":"/new.webp"}',
  ],
  ['limits', '{"accounts":1,"photos":2,"posts":3,"freeMegabytes":4}'],
  ['sign-in', `{"google":${provider},"facebook":${provider}}`],
  ['community', '{"url":"https://example.org/"}'],
  [
    'bad_scan_config',
    `{${['single_scan', 'multi_scan']
      .flatMap((scan) =>
        ['overlap', 'angle', 'parts_count'].map((name) => `"${scan}_${name}":{"min":1,"max":2}`),
      )
      .join()}}`,
  ],
  ['vurorevizi_color_scheme', '[{"rgb_code":[200,0,0],"stavlin_color":"Reds"}]'],
  ['pom_parts_categories_preview', '{"Basic":{"parts":["3001"],"categories":{"Bricks":["3001"]}}}'],
  ['puzzle_hints_config', '{"hints":[{"hintType":"BITS","timeInterval":30,"maxItems":2}]}'],
  [
    'pom_survey_banner',
    '{"isActive":true,"cacheKey":"a","title":"A","buttonText":"B","timeToComplete":"C","colorHex":"#fff","imageUrl":"/a.webp","surveyUrl":"/survey"}',
  ],
] as const)('all settings in %s.json are accepted', (name, content) => {
  write(`${name}.json`, content)
  checkConfig(settings())
  expect(consoleError.mock.calls).toEqual([])
  expect(readConfig(settings(), name)).toEqual(JSON.parse(content))
})

test('an error is logged once, and again if it changes or comes back', () => {
  const counts = ['{"posts":', '{"posts":', '{"posts":"2"}', '{"posts":2}', '{"posts":"2"}'].map(
    (content) => {
      write('limits.json', content)
      readConfig(settings(), 'limits')
      return consoleError.mock.calls.length
    },
  )
  expect(counts).toEqual([1, 1, 2, 2, 3])
})
