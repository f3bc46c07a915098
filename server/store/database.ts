import { chmodSync, mkdirSync, statSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { join } from 'node:path'
import Sqlite from 'libsql'
import { StartError } from '../start-error'

export type SqlValue = string | number | null | boolean

/** In milliseconds: what a power cut may cost. Left to itself, the system writes to the disk only after half a minute. */
const syncIntervalMs = 1000

/** SQLite, called synchronously. Statements are prepared once, whatever calls them. */
export class Database {
  readonly #sqlite: Sqlite.Database
  readonly #statements = new Map<string, Sqlite.Statement<unknown[]>>()
  readonly #syncTimer: NodeJS.Timeout
  #hasChanged = false
  #isSyncing = false

  constructor(folder: string) {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    if (statSync(folder).uid === process.getuid?.()) chmodSync(folder, 0o700)
    this.#sqlite = openExclusively(folder)
    this.#sqlite.exec('pragma synchronous = normal')
    this.#sqlite.exec('pragma foreign_keys = on')
    // In KB. Whatever is not in here is read from the file each time, which takes a hundred times as long.
    this.#sqlite.exec('pragma cache_size = -200000')
    this.#sqlite.exec('pragma temp_store = memory')
    this.#syncTimer = setInterval(() => void this.#syncToDisk(folder), syncIntervalMs).unref()
  }

  all<Row>(sql: string, ...values: SqlValue[]): Row[] {
    return this.#prepared(sql).all(values.map(toStored)) as Row[]
  }

  /** Reads to the end: a statement that is left in between keeps the log from being merged into the file. */
  get<Row>(sql: string, ...values: SqlValue[]): Row | undefined {
    return this.all<Row>(sql, ...values)[0]
  }

  /** Answers how many rows it changed. */
  run(sql: string, ...values: SqlValue[]): number {
    this.#hasChanged = true
    return this.#prepared(sql).run(values.map(toStored)).changes
  }

  /** Several statements without values, for migrations. */
  exec(sql: string): void {
    this.#sqlite.exec(sql)
  }

  /** All of the work is kept or nothing. An inner transaction is a part of the outer one. */
  transaction<T>(work: () => T): T {
    if (this.#sqlite.inTransaction) return work()
    this.#sqlite.exec('begin immediate')
    try {
      const result = work()
      this.#sqlite.exec('commit')
      return result
    } catch (error) {
      if (this.#sqlite.inTransaction) this.#sqlite.exec('rollback')
      throw error
    }
  }

  close(): void {
    if (!this.#sqlite.open) return
    clearInterval(this.#syncTimer)
    this.#statements.clear()
    // The file itself is closed only when the last statement has been forgotten. Its log and its lock go now.
    for (const pragma of ['journal_mode = delete', 'locking_mode = normal', 'user_version'])
      this.#sqlite.exec(`pragma ${pragma}`)
    this.#sqlite.close()
  }

  /** In another thread: some disks take long. Never in two at once, as photos and the app's files need some as well. */
  async #syncToDisk(folder: string): Promise<void> {
    if (!this.#hasChanged || this.#isSyncing) return
    this.#hasChanged = false
    this.#isSyncing = true
    try {
      const log = await open(join(folder, 'server.db-wal'), 'r+')
      await log.sync().finally(() => log.close())
    } catch (error) {
      if (this.#sqlite.open) console.error(error)
    }
    this.#isSyncing = false
  }

  #prepared(sql: string): Sqlite.Statement<unknown[]> {
    const statement = this.#statements.get(sql) ?? this.#sqlite.prepare(sql)
    this.#statements.set(sql, statement)
    return statement
  }
}

/** Nobody else can open the file from now on, in whatever container they run; the system lets go when this process ends. */
function openExclusively(folder: string): Sqlite.Database {
  const path = join(folder, 'server.db')
  const hasLog = !!statSync(`${path}-wal`, { throwIfNoEntry: false })?.size
  const sqlite = new Sqlite(path)
  try {
    for (const sql of [
      'pragma locking_mode = exclusive',
      'pragma journal_mode = wal',
      'begin immediate',
      'commit',
    ])
      sqlite.exec(sql)
    if (hasLog) assertIntegrity(sqlite)
    return sqlite
  } catch (error) {
    sqlite.close()
    if (!(error as { code?: string }).code?.startsWith('SQLITE_BUSY')) throw error
    throw new StartError(`Another server or program is using ${path}. Stop it first.`)
  }
}

/**
 * Somebody may have put a copy of `server.db` beside the log that a killed server left, or copied both while they
 * changed: what is damaged then may show much later, and whole tables would be taken for nobody's.
 */
function assertIntegrity(sqlite: Sqlite.Database): void {
  const rows = sqlite.prepare('pragma integrity_check(1)').all() as { readonly integrity_check: string }[]
  if (rows[0]?.integrity_check !== 'ok')
    throw Object.assign(new Error('server.db and server.db-wal do not belong together'), {
      code: 'SQLITE_CORRUPT',
    })
}

/** The library ends the whole process when it is given a truth value, and would store whole numbers as fractions. */
function toStored(value: SqlValue): string | number | bigint | null {
  if (typeof value === 'boolean') return value ? 1n : 0n
  return Number.isSafeInteger(value) ? BigInt(value as number) : value
}
