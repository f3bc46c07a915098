import { setTimeout as wait } from 'node:timers/promises'
import { answer, end } from '../aside-process.js'

// Tells its number after so many milliseconds; fewer than none end it.
answer(async (time) => (time < 0 ? end() : wait(time, process.pid)))
