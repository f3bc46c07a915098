import { appendFileSync, mkdirSync, renameSync, statSync } from 'node:fs'
import { join } from 'node:path'
import type { Services } from '../../services'

const largestFile = 10 * 1024 * 1024
const oldFiles = 3

/** Adds lines of JSON to `logs/NAME.jsonl` in the data folder. Full files get a number, the oldest goes. */
export function writeLog({ settings }: Services, name: string, entries: readonly object[]): void {
  const folder = join(settings.dataFolder, 'logs')
  mkdirSync(folder, { recursive: true })
  const fileOf = (age: number) => join(folder, age ? `${name}.${age}.jsonl` : `${name}.jsonl`)
  if ((statSync(fileOf(0), { throwIfNoEntry: false })?.size ?? 0) > largestFile)
    for (let age = oldFiles; age > 0; age--)
      if (statSync(fileOf(age - 1), { throwIfNoEntry: false })) renameSync(fileOf(age - 1), fileOf(age))
  appendFileSync(fileOf(0), entries.map((entry) => `${JSON.stringify(entry)}\n`).join(''))
}
