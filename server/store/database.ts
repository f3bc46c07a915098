import { existsSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sqlite from 'node-sqlite3-wasm'

export type Value = string | number | null | Uint8Array | boolean

/** SQLite, called synchronously. Statements are prepared once, whatever calls them. */
export class Database {
  readonly #file: sqlite.Database
  readonly #statements = new Map<string, sqlite.Statement>()
  readonly #release: () => void

  constructor(folder: string) {
    mkdirSync(folder, { recursive: true })
    this.#release = claim(folder)
    this.#file = new sqlite.Database(join(folder, 'server.db'))
    // Without other processes the log needs no shared memory, which this build of SQLite lacks.
    this.#file.exec('pragma locking_mode = exclusive')
    this.#file.exec('pragma journal_mode = wal')
    this.#file.exec('pragma synchronous = normal')
    this.#file.exec('pragma foreign_keys = on')
  }

  all<Row>(sql: string, ...values: Value[]): Row[] {
    return this.#prepare(sql).all(values) as Row[]
  }

  get<Row>(sql: string, ...values: Value[]): Row | undefined {
    return (this.#prepare(sql).get(values) ?? undefined) as Row | undefined
  }

  /** Answers how many rows it changed. */
  run(sql: string, ...values: Value[]): number {
    return this.#prepare(sql).run(values).changes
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

  #prepare(sql: string): sqlite.Statement {
    let statement = this.#statements.get(sql)
    if (!statement) {
      statement = this.#file.prepare(sql)
      this.#statements.set(sql, statement)
    }
    return statement
  }
}

const heartbeat = 5000

/** One process a folder. SQLite's own lock here is a folder that a killed process leaves behind. */
function claim(folder: string): () => void {
  const owner = join(folder, 'server.pid')
  const pid = existsSync(owner) ? Number(readFileSync(owner, 'utf8')) : 0
  // Numbers of processes are used again, so the owner also shows that it is still there.
  const isFresh = () => Date.now() - statSync(owner).mtimeMs < 3 * heartbeat
  if (pid && pid !== process.pid && isRunning(pid) && isFresh())
    throw new Error(`Another server (process ${pid}) already uses ${folder}`)
  rmSync(join(folder, 'server.db.lock'), { recursive: true, force: true })
  const sign = () => writeFileSync(owner, String(process.pid))
  sign()
  const timer = setInterval(sign, heartbeat).unref()
  return () => {
    clearInterval(timer)
    rmSync(owner, { force: true })
  }
}

function isRunning(pid: number): boolean {
  try {
    process.kill(pid, 0)
    return true
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM'
  }
}
