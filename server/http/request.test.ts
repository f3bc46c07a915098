import * as v from 'valibot'
import { expect, test } from 'vitest'
import { HttpRequest, defaultMaxBodyBytes } from './request'

const createRequest = (body: string, type: string) =>
  new HttpRequest('POST', 'http://a/', new Headers({ 'content-type': type }), '1.2.3.4', Buffer.from(body))
const part = (name: string, content: string) =>
  `--b\r\nContent-Disposition: form-data; name="${name}"\r\n\r\n${content}\r\n`
const large = 'x'.repeat(defaultMaxBodyBytes + 1)

test('reads forms in both encodings', () => {
  const multipart = createRequest(
    `${part('title', 'Bo’s\r\nboat')}${part('photo', large)}--b--`,
    'multipart/form-data; boundary="b"',
  )
  expect(multipart.readForm()).toEqual({ texts: { title: 'Bo’s\r\nboat' }, photo: Buffer.from(large) })
  const urlEncoded = createRequest('title=Bo%E2%80%99s+boat', 'application/x-www-form-urlencoded')
  expect(urlEncoded.readForm()).toEqual({ texts: { title: 'Bo’s boat' } })
})

test.each([
  ['many parts', part('a', '').repeat(1000)],
  ['a text as long as a photo', part('title', large)],
  ['many fields', 'a&'.repeat(defaultMaxBodyBytes)],
])('rejects a form with %s', (_what, body) => {
  const type = body.startsWith('--') ? 'multipart/form-data; boundary=b' : 'application/x-www-form-urlencoded'
  expect(() => createRequest(`${body}--b--`, type).readForm()).toThrow('too large')
})

test('parses a form quickly even if its boundary has thousands of letters', () => {
  const boundary = 'a'.repeat(4000)
  const content = `\r\n--${boundary.slice(1)}b`.repeat(500)
  const start = performance.now()
  createRequest(content, `multipart/form-data; boundary=${boundary}`).readForm()
  expect(performance.now() - start).toBeLessThan(500)
})

test('rejects invalid JSON, and JSON that does not match the schema', () => {
  const schema = v.object({ code: v.string() })
  expect(createRequest('{"code":"a"}', '').readJson(schema)).toEqual({ code: 'a' })
  for (const body of ['', '{', '[]', '{"code":1}'])
    expect(() => createRequest(body, '').readJson(schema), body).toThrow('invalid')
})
