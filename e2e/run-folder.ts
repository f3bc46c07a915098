import { join } from 'node:path'

export const port = Number(process.env.TEST_PORT ?? 4290)

/** Holds the server's data and other temporary files of a test run. The next run on this port deletes it. */
export const runFolder = join(import.meta.dirname, `../test-results/${port}`)
