import { parentPort } from 'node:worker_threads'
import type { Detection } from './detect'
import { classifyBrick, type Classification } from './classify'
import { loadNetwork } from './networks'
import type { Calibration } from './calibration'
import type { ImagePyramid } from './image-pyramid'

/** Bricks of a photo that are to be classified. */
export interface ClassificationTask {
  readonly pyramid: ImagePyramid
  readonly calibration: Calibration
  readonly bricks: readonly Detection[]
}

const namer = await loadNetwork('namer')

parentPort!.on('message', (task: ClassificationTask) => {
  void classifyBricks(task)
    .catch((error: Error) => error)
    .then((result) => {
      parentPort!.postMessage(result)
      gc!() // frees photos, which are outside of the JavaScript heap and would accumulate
    })
})

async function classifyBricks({
  pyramid,
  calibration,
  bricks,
}: ClassificationTask): Promise<Classification[]> {
  const classifications: Classification[] = []
  for (const brick of bricks) classifications.push(await classifyBrick(namer, pyramid, brick, calibration))
  return classifications
}
