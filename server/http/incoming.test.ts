import * as v from 'valibot'
import { expect, test } from 'vitest'
import { HttpRequest, defaultMaxBodyBytes } from './request'

const asked = (body: string, type: string) =>
  new HttpRequest('POST', 'http://a/', new Headers({ 'content-type': type }), '1.2.3.4', Buffer.from(body))
const part = (name: string, content: string) =>
  `--b\r\nContent-Disposition: form-data; name="${name}"\r\n\r\n${content}\r\n`
const large = 'x'.repeat(defaultMaxBodyBytes + 1)

test('reads forms, however they are written', () => {
  const parts = asked(
    `${part('title', 'Bo’s\r\nboat')}${part('photo', large)}--b--`,
    'multipart/form-data; boundary="b"',
  )
  expect(parts.readForm()).toEqual({ texts: { title: 'Bo’s\r\nboat' }, photo: Buffer.from(large) })
  const fields = asked('title=Bo%E2%80%99s+boat', 'application/x-www-form-urlencoded')
  expect(fields.readForm()).toEqual({ texts: { title: 'Bo’s boat' } })
})

test.each([
  ['many parts', part('a', '').repeat(1000)],
  ['a text as long as a photo', part('title', large)],
  ['many fields', 'a&'.repeat(defaultMaxBodyBytes)],
])('refuses a form of %s', (_what, body) => {
  const type = body.startsWith('--') ? 'multipart/form-data; boundary=b' : 'application/x-www-form-urlencoded'
  expect(() => asked(`${body}--b--`, type).readForm()).toThrow('too large')
})

test('is not kept busy by a boundary of thousands of letters', () => {
  const boundary = 'a'.repeat(4000)
  const almost = `\r\n--${boundary.slice(1)}b`.repeat(500)
  const start = performance.now()
  asked(almost, `multipart/form-data; boundary=${boundary}`).readForm()
  expect(performance.now() - start).toBeLessThan(500)
})

test('refuses JSON that is no JSON, or holds something else', () => {
  const shape = v.object({ code: v.string() })
  expect(asked('{"code":"a"}', '').readJson(shape)).toEqual({ code: 'a' })
  for (const body of ['', '{', '[]', '{"code":1}'])
    expect(() => asked(body, '').readJson(shape), body).toThrow('what it must')
})
