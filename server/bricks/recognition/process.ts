// First of all: the server may end while this process is still loading.
import { answer } from '../../aside-process'
import type { Box } from './index'
import { createRecognition } from './recognise'

export interface Question {
  readonly photo: Uint8Array
  readonly box?: Box
}

const recognise = createRecognition(Number(process.argv[2]))

answer(({ photo, box }: Question) => recognise(photo, box))
