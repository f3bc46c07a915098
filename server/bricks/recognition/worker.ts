import { parentPort } from 'node:worker_threads'
import type { Detection } from './detect'
import { classifyPiece, type Classification } from './classify'
import { loadNetwork } from './networks'
import type { Calibration } from './calibration'
import type { ImagePyramid } from './image-pyramid'

/** Pieces of a photo that are to be classified. */
export interface ClassificationTask {
  readonly pyramid: ImagePyramid
  readonly calibration: Calibration
  readonly pieces: readonly Detection[]
}

const namer = await loadNetwork('namer')

parentPort!.on('message', (task: ClassificationTask) => {
  void classifyPieces(task)
    .catch((error: Error) => error)
    .then((result) => {
      // oxlint-disable-next-line unicorn/require-post-message-target-origin -- threads have no origin
      parentPort!.postMessage(result)
      gc!() // frees photos, which are outside of the JavaScript heap and would accumulate
    })
})

async function classifyPieces({
  pyramid,
  calibration,
  pieces,
}: ClassificationTask): Promise<Classification[]> {
  const classifications: Classification[] = []
  for (const piece of pieces) classifications.push(await classifyPiece(namer, pyramid, piece, calibration))
  return classifications
}
