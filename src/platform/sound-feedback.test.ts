import { afterEach, expect, it, vi } from 'vitest'
import { SoundFeedbackService } from './sound-feedback'

afterEach(() => vi.unstubAllGlobals())

it('skips a sound that finishes loading after a newer one has been played', async () => {
  const played: string[] = []
  class Source {
    constructor(
      _context: unknown,
      private readonly options: { buffer: string },
    ) {}
    connect = () => ({ connect() {} })
    start = () => void played.push(this.options.buffer)
    stop() {}
  }
  vi.stubGlobal('addEventListener', () => {})
  vi.stubGlobal('AudioBufferSourceNode', Source)
  vi.stubGlobal(
    'GainNode',
    class {
      gain = { setTargetAtTime() {} }
    },
  )
  vi.stubGlobal(
    'AudioContext',
    class {
      addEventListener() {}
      decodeAudioData = async (content: unknown) => content
    },
  )
  let finishFetch = () => {}
  vi.stubGlobal('fetch', async (address: URL) => {
    const name = address.pathname.split('/').at(-1)!.split('.')[0]!
    if (name === 'post') await new Promise<void>((resolve) => (finishFetch = resolve))
    return { arrayBuffer: async () => name }
  })
  const sounds = new SoundFeedbackService()
  sounds.playSoundEffect('post')
  await new Promise((resolve) => setTimeout(resolve, 5))
  sounds.playSoundEffect('like')
  await vi.waitFor(() => expect(played).toEqual(['like']))
  finishFetch()
  await new Promise((resolve) => setTimeout(resolve, 5))
  expect(played).toEqual(['like'])
})
