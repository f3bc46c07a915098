import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { copyFileSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Database } from './database'
import { migrate, seed } from './migrate'
import { world, type Person } from '../bricks/world'
import { topics } from '../topics'

let folder: string
let db: Database
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'store-test-'))
  db = new Database(folder)
})
afterEach(() => {
  db.close()
  rmSync(folder, { recursive: true, force: true })
})

const first = 'create table notes (text text) strict'
const second = "alter table notes add column colour text not null default 'red'"

test('data survives a change of the tables, and a change that fails changes nothing', () => {
  migrate(db, [{ name: 'notes', migrations: [first] }])
  db.run('insert into notes values (?)', 'kept')
  migrate(db, [{ name: 'notes', migrations: [first, second] }])
  const broken = 'create table more (id text) strict; insert into nowhere values (1)'
  expect(() => migrate(db, [{ name: 'notes', migrations: [first, second, broken] }])).toThrow('nowhere')
  expect(db.all('select * from notes')).toEqual([{ text: 'kept', colour: 'red' }])
  expect(db.all("select name from sqlite_schema where name = 'more'")).toEqual([])
  expect(() => migrate(db, [{ name: 'notes', migrations: [first] }])).toThrow('newer')
})

test('a migration that was changed after it had run is noticed, also one that ran before this was looked at', () => {
  migrate(db, [{ name: 'notes', migrations: [first] }])
  db.exec('drop table migration_texts')
  const again = `-- The same.\n  ${first}`
  migrate(db, [{ name: 'notes', migrations: [again] }])
  const changed = first.replace('text text', 'text text, colour text')
  for (const migrations of [[changed], [changed, second]])
    expect(() => migrate(db, [{ name: 'notes', migrations }])).toThrow('migration 1 of "notes" was changed')
  migrate(db, [{ name: 'notes', migrations: [first, second] }])
})

test('a later change may alter a table that another topic reads in an older one, on old data and on new', () => {
  const notes = { name: 'notes', migrations: [first] }
  const counts = {
    name: 'counts',
    migrations: ['create table counts as select count(text) notes from notes'],
  }
  const renaming = { day: '2027-01-01', sql: 'alter table notes rename column text to words' }
  const later = [{ name: 'notes', migrations: [first, renaming] }, counts]
  migrate(db, [notes, counts])
  migrate(db, later)
  db.exec('drop table notes; drop table counts; drop table migrations')
  migrate(db, later)
  expect(db.all('select words from notes')).toEqual([])
})

/** What people have kept with the first version of the server. */
function fillAsFirstVersion(): void {
  const first = topics.map(({ name, migrations = [] }) => ({
    name,
    migrations: migrations.filter((step) => typeof step === 'string'),
  }))
  migrate(db, first)
  db.exec(readFileSync(new URL('older-data.sql', import.meta.url), 'utf8'))
}

test('an update of the server keeps all that its users have', () => {
  const rowsOf = (table: string) => db.all<object>(`select * from ${table}`)
  fillAsFirstVersion()
  const tables = db.all<{ name: string }>("select name from sqlite_schema where type = 'table'")
  const older = tables
    .filter(({ name }) => !/^(sqlite_|migrations$)/.test(name))
    .map(({ name }) => ({ name, rows: rowsOf(name) }))
  expect(older.filter(({ rows }) => !rows.length)).toEqual([])

  migrate(db, topics)
  seed(db, topics, '1', new Date())
  for (const { name, rows } of older)
    expect(rowsOf(name), name).toEqual(
      expect.arrayContaining(rows.map((row) => expect.objectContaining(row) as object)),
    )
  expect(db.all('pragma foreign_key_check')).toEqual([])
})

test('every photo is noted when its row goes, whatever program deletes it', () => {
  fillAsFirstVersion()
  migrate(db, topics)
  const named = topics.flatMap(({ photosSql }) => (photosSql ? db.all<{ photo: string }>(photosSql) : []))
  const ofUsers = named.map(({ photo }) => photo).filter((photo) => /^(photos|scans)/.test(photo))
  expect(ofUsers).toHaveLength(6)
  db.exec('delete from users')
  expect(db.all('select photo from lost_photos')).toEqual(ofUsers.toSorted().map((photo) => ({ photo })))
})

test('the days of each topic rise, so that its changes keep their order', () => {
  for (const { name, migrations = [] } of topics) {
    const days = migrations.map((step) => (typeof step === 'string' ? '' : step.day))
    expect(days, name).toEqual(days.toSorted())
    for (const day of days) expect(day, name).toMatch(/^(\d{4}-\d\d-\d\d)?$/)
  }
})

test('a seed runs once for each version of the brick world', () => {
  migrate(db, [{ name: 'notes', migrations: [first] }])
  const topic = { name: 'notes', seed: () => void db.run("insert into notes values ('a')") }
  for (const version of ['1', '1', '2']) seed(db, [topic], version, new Date())
  expect(db.all('select * from notes')).toHaveLength(2)
})

test('people and posts of the brick world that somebody has deleted stay away when there is more of it', () => {
  migrate(db, topics)
  seed(db, topics, '1', new Date())
  const { people, posts } = world()
  const [{ id, username }] = people as [Person]
  db.run('delete from users where id = ?', id)
  db.run('delete from posts where id = ?', posts.find(({ author }) => author !== username)!.id)
  const left = () => db.all('select id from users union all select id from posts')
  const before = left()
  seed(db, topics, '2', new Date())
  expect(left()).toEqual(before)
})

test('a transaction is kept whole or not at all, with those inside it', () => {
  db.exec(first)
  const add = () => db.run("insert into notes values ('a')")
  const fail = () => {
    add()
    throw new Error('no')
  }
  expect(() => db.transaction(() => [db.transaction(add), db.transaction(fail)])).toThrow('no')
  expect(db.all('select * from notes')).toEqual([])
  db.transaction(add)
  expect(db.all('select * from notes')).toHaveLength(1)
})

test('a write that is refused keeps no other from being done', () => {
  db.exec('create table names (name text primary key) strict')
  const add = (name: string) => db.run('insert into names values (?)', name)
  add('a')
  expect(() => add('a')).toThrow('UNIQUE')
  expect(add('b')).toBe(1)
})

test('the log is merged into the file again and again, whatever is read meanwhile', () => {
  db.exec('create table texts (text text) strict')
  for (let i = 0; i < 200; i++) {
    db.run('insert into texts values (?)', 'x'.repeat(100_000))
    db.get('select rowid from texts')
  }
  expect(statSync(join(folder, 'server.db')).size).toBeGreaterThan(15e6)
  expect(statSync(join(folder, 'server.db-wal')).size).toBeLessThan(6e6)
})

test('what was written is on the disk within a second, and a slow disk is asked for one thing at a time', async () => {
  const log = await open(join(folder, 'server.db-wal'))
  const sync = vi.spyOn(Object.getPrototypeOf(log) as typeof log, 'sync')
  await log.close()
  try {
    let end = () => {}
    sync.mockImplementation(() => new Promise((resolve) => (end = resolve)))
    db.exec(first)
    const add = () => db.run("insert into notes values ('a')")
    add()
    await expect.poll(() => sync.mock.calls.length).toBe(1)
    add()
    await new Promise((resolve) => setTimeout(resolve, 1500))
    expect(sync).toHaveBeenCalledOnce()
    end()
    await expect.poll(() => sync.mock.calls.length).toBe(2)
    end()
  } finally {
    sync.mockRestore()
  }
})

test('a folder belongs to one running program, until that one has ended or was killed', async () => {
  db.exec(first)
  const elsewhere = (work: string, ...flags: string[]) =>
    spawn(process.execPath, [...flags, '--input-type=module', '-e', work], { stdio: 'pipe' })
  const say = async (work: string) => String(await buffer(elsewhere(work).stdout))
  const path = JSON.stringify(join(folder, 'server.db'))
  const look = `import Sqlite from 'libsql'
    try { new Sqlite(${path}).exec('select * from notes'); console.log('seen') } catch (error) { console.log(error.code) }`
  expect(() => new Database(folder)).toThrow('Stop it first')
  expect(await say(look)).toContain('SQLITE_BUSY')
  db.close()
  expect(await say(look)).toContain('seen')

  const open = `import { Database } from ${JSON.stringify(new URL('database.ts', import.meta.url).href)}
    globalThis.db = new Database(${JSON.stringify(folder)})
    db.run('insert into notes values (?)', 'kept')
    console.log('open')
    setInterval(() => {}, 1000)`
  const other = elsewhere(open, '--import', 'tsx')
  await once(other.stdout, 'data')
  expect(() => new Database(folder)).toThrow('Stop it first')
  other.kill('SIGKILL')
  await once(other, 'exit')
  db = new Database(folder)
  expect(db.all('select text from notes')).toEqual([{ text: 'kept' }])
})

test('a file that was put beside the log of a killed server is refused, and stays as it is', async () => {
  db.exec(`create table more (text text) strict; ${first}`)
  const add = (count: number) => {
    for (let i = 0; i < count; i++) db.run('insert into notes values (?)', 'x'.repeat(3000))
  }
  add(100)
  db.close()
  const [file, backup] = ['server.db', 'backup.db'].map((name) => join(folder, name)) as [string, string]
  copyFileSync(file, backup)
  db = new Database(folder)
  db.exec('drop table more')
  add(300)
  db.close()
  db = new Database(folder)
  add(50)
  const log = readFileSync(`${file}-wal`)
  db.close()

  const older = readFileSync(backup)
  writeFileSync(file, older)
  writeFileSync(`${file}-wal`, log)
  expect(() => new Database(folder)).toThrow('do not belong together')
  expect(readFileSync(file).equals(older)).toBe(true)
})

test('values come back as they were given', () => {
  db.exec('create table mixed (whole any, part any, text any, is_on any, missing any) strict')
  db.run('insert into mixed values (?, ?, ?, ?, ?)', 2 ** 40, 0.5, 'Größe 3', true, null)
  expect(db.get("select *, 'nr ' || whole label from mixed where whole = ?", 2 ** 40)).toEqual({
    whole: 2 ** 40,
    part: 0.5,
    text: 'Größe 3',
    is_on: 1,
    missing: null,
    label: `nr ${2 ** 40}`,
  })
})
