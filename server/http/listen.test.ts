import { createConnection } from 'node:net'
import { expect, test } from 'vitest'
import { listen } from './listen'

test('holds only so much of what is sent: who falls silent has to go', async () => {
  const listener = await listen({
    host: '127.0.0.1',
    port: 0,
    behindProxy: false,
    bodyLimit: () => 1_000_000,
    mostHeld: 1_000_000,
    answer: async (request) => new Response(String((await request.text()).length)),
    answerTooLarge: async () => new Response(null, { status: 413 }),
  })
  let gone = 0
  const sendHalf = () =>
    new Promise<void>((resolve) => {
      const socket = createConnection(listener.port, '127.0.0.1')
      socket.on('error', () => socket.destroy()).on('close', () => gone++)
      socket.write('POST / HTTP/1.1\r\nHost: a\r\nContent-Length: 800000\r\n\r\n')
      socket.write('x'.repeat(400_000), () => resolve())
    })
  await Promise.all([1, 2, 3, 4].map(sendHalf))
  await expect.poll(() => gone).toBe(2)
  const url = `http://127.0.0.1:${listener.port}`
  const answer = await fetch(url, { method: 'POST', body: 'x'.repeat(900_000) })
  expect(await answer.text()).toBe('900000')
  await expect.poll(() => gone).toBe(4)
  await listener.close()
})
