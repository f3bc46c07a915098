// Must be the first import, because it ends this process if the server is gone. That may happen while the
// other modules load.
import { handleRequests } from '../../worker-process-child'
import type { Box } from './index'
import { createPipeline } from './pipeline'

export interface RecognitionRequest {
  readonly photo: Uint8Array
  readonly box?: Box
}

const recognise = createPipeline(Number(process.argv[2]))

handleRequests(({ photo, box }: RecognitionRequest) => recognise(photo, box))
