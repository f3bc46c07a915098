import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'

setFlagsFromString('--expose-gc')

/** Photos lie outside of JavaScript's own memory, which is why it leaves dozens of them lying about by itself. */
export const clearAway = runInNewContext('gc') as () => void
