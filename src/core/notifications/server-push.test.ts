import { expect, it } from 'vitest'
import { readEvents } from './server-push'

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
    for await (const text of readEvents(stream)) texts.push(text)
    expect(texts).toEqual(['{"a":1}', 'grüße\nzwei'])
  }
})
