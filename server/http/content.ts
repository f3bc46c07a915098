// `Request` and `Response` copy what they are given. What may be large goes past them.

const contents = new WeakMap<Request | Response, Buffer>()
/** In bytes, of what stands above a part of a form. */
const longestHead = 1000
/** Ours have five. Millions of them would keep all others waiting, and fill the memory. */
const mostParts = 20

/** Its body can be read like any other, and is copied only then. */
export function requestWith(content: Buffer, url: string, init: RequestInit): Request {
  const body = new ReadableStream<Uint8Array>({
    start: (controller) => {
      controller.enqueue(content as Buffer<ArrayBuffer>)
      controller.close()
    },
  })
  const request = new Request(url, { ...init, body, duplex: 'half' } as RequestInit)
  contents.set(request, content)
  return request
}

/** The answer's content is in memory anyway, and the same for all who ask. */
export function answerWith(content: Buffer, init: ResponseInit): Response {
  const answer = new Response(null, init)
  contents.set(answer, content)
  return answer
}

export function contentOf(message: Request | Response): Buffer | undefined {
  return contents.get(message)
}

/** The parts of a form by their names; none when it is no form. */
export function partsOf(form: Buffer, type: string): Map<string, Buffer> {
  const parts = new Map<string, Buffer>()
  const boundary = /^multipart\/form-data;.*\bboundary="?([^";]+)/i.exec(type)?.[1]
  if (!boundary) return parts
  const mark = `\r\n--${boundary}`
  let count = 0
  for (let at = form.indexOf(mark.slice(2)) - 2; ;) {
    const start = at + mark.length
    const middle = form.indexOf('\r\n\r\n', start)
    const end = form.indexOf(mark, middle + 2)
    if (middle < 0 || end < 0 || middle - start > longestHead) return parts
    if (++count > mostParts) return new Map()
    const name = /\bname="([^"]*)"/.exec(form.toString('latin1', start, middle))?.[1]
    if (name) parts.set(name, form.subarray(middle + 4, end))
    at = end
  }
}
