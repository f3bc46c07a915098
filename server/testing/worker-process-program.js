import { setTimeout as wait } from 'node:timers/promises'
import { handleRequests, killSelf } from '../worker-process-child.js'

// Worker process for tests. Returns its process id after `delayMs`, or crashes if the value is negative.
handleRequests(async (delayMs) => (delayMs < 0 ? killSelf() : wait(delayMs, process.pid)))
