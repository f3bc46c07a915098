import { chmodSync, existsSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { utimes } from 'node:fs/promises'
import { join } from 'node:path'
import sqlite from 'node-sqlite3-wasm'
import { StartError } from '../start-error'

export type Value = string | number | null | Uint8Array | boolean

/** SQLite, called synchronously. Statements are prepared once, whatever calls them. */
export class Database {
  readonly #file: sqlite.Database
  readonly #statements = new Map<string, sqlite.Statement>()
  readonly #release: () => void

  constructor(folder: string) {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    if (statSync(folder).uid === process.getuid?.()) chmodSync(folder, 0o700)
    this.#release = claim(folder)
    this.#file = new sqlite.Database(join(folder, 'server.db'))
    // Without other processes the log needs no shared memory, which this build of SQLite lacks.
    this.#file.exec('pragma locking_mode = exclusive')
    this.#file.exec('pragma journal_mode = wal')
    this.#file.exec('pragma synchronous = normal')
    this.#file.exec('pragma foreign_keys = on')
    // In KB. Whatever is not in here is read from the file each time, which takes a hundred times as long.
    this.#file.exec('pragma cache_size = -200000')
    this.#file.exec('pragma temp_store = memory')
  }

  all<Row>(sql: string, ...values: Value[]): Row[] {
    return this.#use(sql, (statement) => statement.all(values) as Row[])
  }

  /** Reads to the end: a statement that is left in between keeps the log from being merged into the file. */
  get<Row>(sql: string, ...values: Value[]): Row | undefined {
    return this.all<Row>(sql, ...values)[0]
  }

  /** Answers how many rows it changed. */
  run(sql: string, ...values: Value[]): number {
    return this.#use(sql, (statement) => statement.run(values).changes)
  }

  /** Several statements without values, for migrations. */
  exec(sql: string): void {
    this.#file.exec(sql)
  }

  /** All of the work is kept or nothing. An inner transaction is a part of the outer one. */
  transaction<T>(work: () => T): T {
    if (this.#file.inTransaction) return work()
    this.#file.exec('begin immediate')
    try {
      const result = work()
      this.#file.exec('commit')
      return result
    } catch (error) {
      if (this.#file.inTransaction) this.#file.exec('rollback')
      throw error
    }
  }

  close(): void {
    if (!this.#file.isOpen) return
    for (const statement of this.#statements.values()) statement.finalize()
    this.#file.close()
    this.#release()
  }

  #use<T>(sql: string, work: (statement: sqlite.Statement) => T): T {
    const statement = this.#statements.get(sql) ?? this.#file.prepare(sql)
    this.#statements.set(sql, statement)
    try {
      return work(statement)
    } catch (error) {
      // Used once more, it would only report this failure again, as it does while it is finalised.
      this.#statements.delete(sql)
      try {
        statement.finalize()
      } catch {}
      throw error
    }
  }
}

const heartbeat = 5000

/** One process a folder. SQLite's own lock here is a folder that a killed process leaves behind. */
function claim(folder: string): () => void {
  const owner = join(folder, 'server.pid')
  const pid = existsSync(owner) ? Number(readFileSync(owner, 'utf8')) : 0
  // Numbers of processes are used again, so the owner also shows that it is still there.
  const isFresh = () => Date.now() - statSync(owner).mtimeMs < 3 * heartbeat
  // In containers each has the same number: whether it runs is told by the time alone.
  if (pid && isRunning(pid) && isFresh())
    throw new StartError(`Another server (process ${pid}) already uses ${folder}`)
  rmSync(join(folder, 'server.db.lock'), { recursive: true, force: true })
  writeFileSync(owner, String(process.pid))
  const sign = () => utimes(owner, new Date(), new Date()).catch((error: unknown) => console.error(error))
  const timer = setInterval(() => void sign(), heartbeat).unref()
  const release = () => {
    clearInterval(timer)
    rmSync(owner, { force: true })
    process.off('exit', release)
  }
  // Also when the start fails.
  process.on('exit', release)
  return release
}

function isRunning(pid: number): boolean {
  try {
    process.kill(pid, 0)
    return true
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM'
  }
}
