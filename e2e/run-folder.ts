import { join } from 'node:path'

export const port = Number(process.env.TEST_PORT ?? 4290)

/** For all that a run writes but its results. The next one on this port begins by removing it. */
export const runFolder = join(import.meta.dirname, `../test-results/${port}`)
