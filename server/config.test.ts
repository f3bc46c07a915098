import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { checkConfig, readConfig, type ConfigName } from './config'
import { readSettings } from './settings'

let folder: string
const said = vi.spyOn(console, 'error').mockImplementation(() => {})
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'config-test-'))
  mkdirSync(join(folder, 'config'))
  said.mockClear()
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))
afterAll(() => said.mockRestore())

const write = (file: string, content: string) => writeFileSync(join(folder, 'config', file), content)
const settings = () => readSettings({ DATA_DIR: folder }, [])

test.each([
  ['version-gate.json', '{"block_type":"UPDATE","before-build":5}', '"before_build" is missing'],
  ['version-gate.json', '{"block_type":"DISABLE","befor_build":5}', 'no setting "befor_build"'],
  ['version-gate.json', '{"block_type":"UPDATE","before_build":1790000000}', 'not seconds'],
  ['limits.json', '{"accounts":"2"}', '"accounts" must be number, not "2"'],
  ['limits.json', '{"acounts":2}', 'no setting "acounts"'],
  ['sign-in.json', '{"google":{},}', 'no JSON'],
  ['sign-in.json', '{"gogle":{}}', 'no setting "gogle"'],
  ['remote.json', '{"scan_config_variation":1}', '"scan_config_variation" must be string, not 1'],
  ['community.json', '{"url":"example.org"}', '"url"'],
  ['bad_scan_config.json', '{"single_scan_angle":{"max":"5"}}', '"single_scan_angle.max" must be number'],
  ['limit.json', '{}', 'none of the settings'],
  ['sign-in.json.txt', '{}', 'none of the settings'],
])('a slip in %s is said at the start, and holds for nobody: %s', (file, content, expected) => {
  write(file, content)
  checkConfig(settings())
  expect(said.mock.calls.flat()).toEqual([expect.stringContaining(expected)])
  expect(said.mock.lastCall![0]).toContain(file)
  expect(readConfig(settings(), file.replace('.json', '') as ConfigName)).toBeUndefined()
})

test('a fault is said once, and once more when it is another or comes again', () => {
  const counts = ['{"posts":', '{"posts":', '{"posts":"2"}', '{"posts":2}', '{"posts":"2"}'].map(
    (content) => {
      write('limits.json', content)
      readConfig(settings(), 'limits')
      return said.mock.calls.length
    },
  )
  expect(counts).toEqual([1, 1, 2, 2, 3])
})
