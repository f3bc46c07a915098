import { expect, it, vi } from 'vitest'
import { memoryStorage, Preferences } from '../storage/preferences'
import { readServerSentEvents, ServerPush } from './server-push'

it('reads events however the stream is cut', async () => {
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

it('listens again after every break, ever more rarely while the server is away, until it is told to stop', async () => {
  vi.useFakeTimers()
  try {
    let isAway = false
    const request = vi.fn(async (_address: string, _options?: RequestInit) => {
      if (isAway) throw new Error('away')
      // A line that ends after one message.
      return new Response(`data: {"data":{"number":"${request.mock.calls.length}"}}\n\n`)
    })
    const heard: string[] = []
    const push = new ServerPush({ request }, new Preferences(memoryStorage()), () => 'en')
    const stop = push.listen(({ data }) => heard.push(data.number!))
    await vi.advanceTimersByTimeAsync(3_000)
    expect(heard).toEqual(['1', '2'])

    isAway = true
    await vi.advanceTimersByTimeAsync(10 * 60_000)
    const tries = request.mock.calls.length - 2
    expect(tries).toBeGreaterThan(10)
    expect(tries).toBeLessThan(16)
    isAway = false
    await vi.advanceTimersByTimeAsync(60_000)
    expect(heard.length).toBeGreaterThan(2)

    stop()
    const asked = request.mock.calls.length
    await vi.advanceTimersByTimeAsync(60_000)
    expect(request).toHaveBeenCalledTimes(asked)
  } finally {
    vi.useRealTimers()
  }
})
