import { chmodSync, mkdirSync, statSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { join } from 'node:path'
import Sqlite from 'libsql'
import { StartError } from '../start-error'

export type SqlValue = string | number | null | boolean

/**
 * Interval at which changes are flushed to the disk, so that a power cut loses only the changes of one
 * interval. Without this, the system might keep changes in memory for half a minute.
 */
const syncIntervalMs = 1000

/** Synchronous access to SQLite. Each statement is prepared only once. */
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
    // A negative size is in kilobytes. Data outside of this cache is read from the file each time, which
    // takes a hundred times as long.
    this.#sqlite.exec('pragma cache_size = -200000')
    this.#sqlite.exec('pragma temp_store = memory')
    this.#syncTimer = setInterval(() => void this.#syncToDisk(folder), syncIntervalMs).unref()
  }

  all<Row>(sql: string, ...values: SqlValue[]): Row[] {
    return this.#prepared(sql).all(values.map(toStored)) as Row[]
  }

  /**
   * Returns the first row. Reads all rows nevertheless, because an unfinished statement would prevent merging
   * the write-ahead log into the file.
   */
  get<Row>(sql: string, ...values: SqlValue[]): Row | undefined {
    return this.all<Row>(sql, ...values)[0]
  }

  /** Returns the number of changed rows. */
  run(sql: string, ...values: SqlValue[]): number {
    this.#hasChanged = true
    return this.#prepared(sql).run(values.map(toStored)).changes
  }

  /** Runs several statements without parameters, for migrations. */
  exec(sql: string): void {
    this.#sqlite.exec(sql)
  }

  /** Commits all changes of `work`, or none if it throws. A nested call belongs to the outer transaction. */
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
    // SQLite keeps the file open until the garbage collector has released all prepared statements. These
    // commands remove the write-ahead log and the lock immediately.
    for (const pragma of ['journal_mode = delete', 'locking_mode = normal', 'user_version'])
      this.#sqlite.exec(`pragma ${pragma}`)
    this.#sqlite.close()
  }

  /**
   * Writes to the disk in a background thread, because some disks are slow. Uses only one such thread at a
   * time, because reading photos and the app's files needs them too.
   */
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

/**
 * Opens the database and locks it for all other processes, even those in other containers. The system
 * releases the lock when this process ends.
 */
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
 * Throws if the database and its write-ahead log don't match. This happens if the operator copies a backup
 * next to the log of a killed server, or copies both files while the server is running. Without this check
 * the damage might show much later, and whole tables could be lost.
 */
function assertIntegrity(sqlite: Sqlite.Database): void {
  const rows = sqlite.prepare('pragma integrity_check(1)').all() as { readonly integrity_check: string }[]
  if (rows[0]?.integrity_check !== 'ok')
    throw Object.assign(new Error('server.db and server.db-wal do not belong together'), {
      code: 'SQLITE_CORRUPT',
    })
}

/** The library crashes on booleans, and would store integers as floating-point numbers. */
function toStored(value: SqlValue): string | number | bigint | null {
  if (typeof value === 'boolean') return value ? 1n : 0n
  return Number.isSafeInteger(value) ? BigInt(value as number) : value
}
