// Must be the first import: it ends this process if the server is gone, which may happen while the rest
// loads.
import { handleRequests } from '../../worker-process-child'
import type { Box } from './index'
import { createPipeline } from './pipeline'

export interface RecognitionRequest {
  readonly photo: Uint8Array
  readonly box?: Box
}

const recognise = createPipeline(Number(process.argv[2]))

handleRequests(({ photo, box }: RecognitionRequest) => recognise(photo, box))
