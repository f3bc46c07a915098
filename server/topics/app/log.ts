import {
  appendFileSync,
  existsSync,
  mkdirSync,
  readFileSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import type { Services } from '../../services'

const maxFileBytes = 10 * 1024 * 1024
const maxRotatedFiles = 3
const retentionMs = 90 * 86_400_000

interface LogEntry {
  /** Time of the entry. Must be the first field: `removeExpiredLogs` compares how the lines begin. */
  readonly received: string
  readonly [name: string]: unknown
}

/** Appends lines of JSON to `logs/NAME.jsonl`. Full files are numbered, and the oldest one is deleted. */
export function writeLog({ settings }: Services, name: string, entries: readonly LogEntry[]): void {
  const folder = join(settings.dataFolder, 'logs')
  mkdirSync(folder, { recursive: true })
  const fileOf = (age: number) => join(folder, age ? `${name}.${age}.jsonl` : `${name}.jsonl`)
  if ((statSync(fileOf(0), { throwIfNoEntry: false })?.size ?? 0) > maxFileBytes)
    for (let age = maxRotatedFiles; age > 0; age--)
      if (statSync(fileOf(age - 1), { throwIfNoEntry: false })) renameSync(fileOf(age - 1), fileOf(age))
  appendFileSync(fileOf(0), entries.map((entry) => `${JSON.stringify(entry)}\n`).join(''))
}

/**
 * Deletes log lines that are too old or contain the id of a deleted user, as the privacy policy promises.
 * Reports by deleted users stay until they are too old. Survey results contain no ids and are never deleted.
 */
export function removeExpiredLogs({ settings, db, now }: Pick<Services, 'settings' | 'db' | 'now'>): void {
  const folder = join(settings.dataFolder, 'logs')
  const oldestAllowed = `{"received":"${new Date(now().getTime() - retentionMs).toISOString()}`
  if (!existsSync(folder)) return
  const userIds = new Set(db.all<{ id: string }>('select id from users').map(({ id }) => id))
  const mentionsDeletedUser = (line: string) =>
    [...line.matchAll(/(?:user_?id|stavlin_uid)":"(\d+)"/gi)].some(([, id]) => !userIds.has(id!))
  for (const name of readdirSync(folder)) {
    if (!/^(?!survey).+\.jsonl$/.test(name)) continue
    const file = join(folder, name)
    const lines = readFileSync(file, 'utf8').trimEnd().split('\n')
    const isReport = name.startsWith('reports')
    const remaining = lines.filter(
      (line) => line >= oldestAllowed && (isReport || !mentionsDeletedUser(line)),
    )
    if (!remaining.length) rmSync(file)
    else if (remaining.length < lines.length) {
      // Writes a new file first, so that the old one is still complete if the disk is full.
      writeFileSync(`${file}.new`, `${remaining.join('\n')}\n`)
      renameSync(`${file}.new`, file)
    }
  }
}
