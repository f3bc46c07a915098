import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { buildSchema, parse, validate } from 'graphql'
import { afterAll, expect, test } from 'vitest'
import { SaveScanDraft } from '../../src/features/scanner/operations.generated'
import { startTestServer, type TestServer } from '../testing/test-server'

const folder = mkdtempSync(join(tmpdir(), 'server-documents-'))
let server: TestServer
const start = () => startTestServer({}, folder, false)
afterAll(async () => {
  await server.close()
  rmSync(folder, { recursive: true, force: true })
})

const schema = buildSchema(readFileSync(new URL('../schema.graphql', import.meta.url), 'utf8'))
/** Earlier texts of operations that have been changed. Released versions of the app still send them. */
const olderDocuments = JSON.parse(
  readFileSync(new URL('older-documents.json', import.meta.url), 'utf8'),
) as string[]

test('the schema still has all fields that older versions of the app request', () => {
  for (const text of olderDocuments) expect(validate(schema, parse(text)), text).toEqual([])
})

test('accepts the operations of this app and of its older versions, and no others', async () => {
  server = await start()
  const savedDocuments = server.services.db
    .all<{ text: string }>('select text from documents')
    .map(({ text }) => text)
  expect(savedDocuments).toContain(SaveScanDraft.text)
  // Simulates an operation of an earlier version of the app.
  server.services.db.run('insert into documents (text) values (?)', '{user{id}}')
  await server.close()

  server = await start()
  const client = await server.signIn()
  expect((await client.sendQuery('{user{id}}')).data).toMatchObject({
    user: { id: expect.any(String) as string },
  })
  const manyAliases = Array.from({ length: 900 }, (_, i) => `a${i}: __typename`).join(' ')
  const deepQuery = `{ user { rbr_sets(first: 1) { edges { ${'child_buildables { ... on POMSet { '.repeat(40)}id${' } }'.repeat(40)} } } } }`
  for (const query of [
    '{ user { id } }',
    '{ __schema { types { name } } }',
    `{ ${manyAliases} }`,
    deepQuery,
    '',
  ]) {
    const { errors } = await client.sendQuery(query)
    expect(errors?.[0]?.extensions?.code, query.slice(0, 40)).toBe('UNKNOWN_OPERATION')
  }
})
