import { parentPort } from 'node:worker_threads'
import type { Outline } from './find'
import { namePiece, type Name } from './name'
import { loadNetwork } from './networks'
import type { Setting } from './scale'
import type { View } from './view'

/** Pieces of a photo, to be named. */
export interface Task {
  readonly view: View
  readonly setting: Setting
  readonly pieces: readonly Outline[]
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

async function name({ view, setting, pieces }: Task): Promise<Name[]> {
  const names: Name[] = []
  for (const piece of pieces) names.push(await namePiece(namer, view, piece, setting))
  return names
}
