// First of all: the server may end while this process is still loading.
import './ends'
import type { Box, FoundPiece } from './index'
import { UnreadablePhoto } from './photo'
import { createRecognition } from './recognise'

export interface Question {
  readonly photo: Uint8Array
  readonly box?: Box
}
export type Answer =
  | { readonly found: FoundPiece[] }
  | { readonly failure: string; readonly unreadable: boolean }

const recognise = createRecognition(Number(process.argv[2]))

process.on('message', ({ id, question }: { id: number; question: Question }) => {
  void answer(question).then((answer) => {
    process.send!({ id, answer })
    gc!() // photos lie outside of JavaScript's own memory, which is why it would leave dozens of them about
  })
})

async function answer({ photo, box }: Question): Promise<Answer> {
  try {
    return { found: await recognise(photo, box) }
  } catch (error) {
    const failure = error instanceof Error ? error.message : String(error)
    return { failure, unreadable: error instanceof UnreadablePhoto }
  }
}
