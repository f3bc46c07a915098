import { setTimeout as wait } from 'node:timers/promises'
import { handleRequests, killSelf } from '../worker-process-child.js'

// Tells its number after so many milliseconds; fewer than none end it.
handleRequests(async (delayMs) => (delayMs < 0 ? killSelf() : wait(delayMs, process.pid)))
