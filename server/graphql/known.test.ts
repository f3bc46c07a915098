import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import {
  buildSchema,
  getOperationAST,
  isEnumType,
  isInputObjectType,
  isListType,
  isNonNullType,
  isRequiredInputField,
  parse,
  typeFromAST,
  type GraphQLInputType,
} from 'graphql'
import { afterAll, afterEach, expect, test } from 'vitest'
import { SaveScanDraft } from '../../src/features/scanner/operations.generated'
import { photo, startTestServer, type TestServer } from '../testing/test-server'

const folder = mkdtempSync(join(tmpdir(), 'server-known-'))
let server: TestServer
const start = () => startTestServer({}, folder, false)
afterAll(() => rmSync(folder, { recursive: true, force: true }))

const schema = buildSchema(readFileSync(new URL('../schema.graphql', import.meta.url), 'utf8'))
const first = JSON.parse(readFileSync(new URL('first-documents.json', import.meta.url), 'utf8')) as string[]

const answered = ['NOT_FOUND', 'BAD_USER_INPUT', 'UNRECOGNIZED_USER_IDENTIFIER']

/** Something that fits, as good as it can be made up. */
function madeUp(type: GraphQLInputType, image: string): unknown {
  if (isNonNullType(type)) return madeUp(type.ofType, image)
  if (isListType(type)) return []
  if (isEnumType(type)) return type.getValues()[0]!.name
  if (isInputObjectType(type)) {
    const fields = Object.values(type.getFields()).filter(isRequiredInputField)
    return Object.fromEntries(fields.map((field) => [field.name, madeUp(field.type, image)]))
  }
  const values: Record<string, unknown> = { Int: 1, Float: 0.5, Boolean: false, JSONString: '{}' }
  return values[String(type)] ?? (type.name === 'DateTime' ? new Date().toISOString() : image)
}

afterEach(() => server.close())

test('goes on to answer what phones ask that still have an older page', async () => {
  server = await start()
  const image = await photo()
  for (const text of first) {
    const { name, variableDefinitions = [] } = getOperationAST(parse(text))!
    const given = variableDefinitions.map(({ variable, type }) => [
      variable.name.value,
      madeUp(typeFromAST(schema, type as never) as GraphQLInputType, image),
    ])
    const { token } = await server.signIn()
    const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' }
    const body = JSON.stringify({ query: text, variables: Object.fromEntries(given) as object })
    const answer = await fetch(`${server.url}/graphql`, { method: 'POST', headers, body })
    const { errors = [] } = (await answer.json()) as { errors?: { extensions?: { code?: string } }[] }
    // Nothing and nobody has the made-up names.
    for (const { extensions } of errors) expect(answered, name!.value).toContain(extensions?.code)
  }
})

test('remembers what its earlier versions were asked, and answers nothing else', async () => {
  server = await start()
  const kept = server.services.db.all<{ text: string }>('select text from documents').map(({ text }) => text)
  expect(kept).toContain(SaveScanDraft.text)
  // As if an earlier version of the app had asked this.
  server.services.db.run('insert into documents (text) values (?)', '{user{id}}')
  await server.close()

  server = await start()
  const client = await server.signIn()
  expect((await client.send('{user{id}}')).data).toMatchObject({ user: { id: expect.any(String) as string } })
  const aliases = Array.from({ length: 900 }, (_, i) => `a${i}: __typename`).join(' ')
  const deep = `{ user { rbr_sets(first: 1) { edges { ${'child_buildables { ... on POMSet { '.repeat(40)}id${' } }'.repeat(40)} } } } }`
  for (const strange of ['{ user { id } }', '{ __schema { types { name } } }', `{ ${aliases} }`, deep, '']) {
    const { errors } = await client.send(strange)
    expect(errors?.[0]?.extensions?.code, strange.slice(0, 40)).toBe('UNKNOWN_OPERATION')
  }
})
