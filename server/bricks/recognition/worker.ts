import { parentPort } from 'node:worker_threads'
import type { Detection } from './detect'
import { classifyPiece, type Classification } from './classify'
import { loadNetwork } from './networks'
import type { Calibration } from './calibration'
import type { ImagePyramid } from './image-pyramid'

/** Pieces of a photo, to be named. */
export interface Task {
  readonly view: ImagePyramid
  readonly calibration: Calibration
  readonly pieces: readonly Detection[]
}

const namer = await loadNetwork('namer')

parentPort!.on('message', (task: Task) => {
  void name(task)
    .catch((error: Error) => error)
    .then((answer) => {
      // oxlint-disable-next-line unicorn/require-post-message-target-origin -- threads have no origin
      parentPort!.postMessage(answer)
      gc!()
    })
})

async function name({ view, calibration, pieces }: Task): Promise<Classification[]> {
  const names: Classification[] = []
  for (const piece of pieces) names.push(await classifyPiece(namer, view, piece, calibration))
  return names
}
