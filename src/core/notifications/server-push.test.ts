import { expect, it, vi } from 'vitest'
import { memoryStorage, Preferences } from '../storage/preferences'
import { readServerSentEvents, ServerPush } from './server-push'

it('reads events however the stream is split', async () => {
  const sent = 'retry: 3000\n\ndata: {"a":1}\n\n:\n\ndata: grüße\ndata: zwei\n\ndata: unfinished'
  const bytes = new TextEncoder().encode(sent)
  for (const size of [1, 7, 1000]) {
    const stream = new ReadableStream<Uint8Array>({
      start(controller) {
        for (let at = 0; at < bytes.length; at += size) controller.enqueue(bytes.subarray(at, at + size))
        controller.close()
      },
    })
    const texts: string[] = []
    for await (const text of readServerSentEvents(stream)) texts.push(text)
    expect(texts).toEqual(['{"a":1}', 'grüße\nzwei'])
  }
})

it('reconnects until it is stopped, less often while the server is unreachable', async () => {
  vi.useFakeTimers()
  try {
    let isUnreachable = false
    const request = vi.fn(async (_path: string, _options?: RequestInit) => {
      if (isUnreachable) throw new Error('unreachable')
      // The connection ends after one message.
      return new Response(`data: {"data":{"number":"${request.mock.calls.length}"}}\n\n`)
    })
    const received: string[] = []
    const push = new ServerPush({ request }, new Preferences(memoryStorage()), () => 'en')
    const stop = push.listen(({ data }) => received.push(data.number!))
    await vi.advanceTimersByTimeAsync(3_000)
    expect(received).toEqual(['1', '2'])

    isUnreachable = true
    await vi.advanceTimersByTimeAsync(10 * 60_000)
    const attempts = request.mock.calls.length - 2
    expect(attempts).toBeGreaterThan(10)
    expect(attempts).toBeLessThan(16)
    isUnreachable = false
    await vi.advanceTimersByTimeAsync(60_000)
    expect(received.length).toBeGreaterThan(2)

    stop()
    const requestCount = request.mock.calls.length
    await vi.advanceTimersByTimeAsync(60_000)
    expect(request).toHaveBeenCalledTimes(requestCount)
  } finally {
    vi.useRealTimers()
  }
})
