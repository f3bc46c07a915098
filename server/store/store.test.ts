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

const createNotes = 'create table notes (text text) strict'
const addColour = "alter table notes add column colour text not null default 'red'"

test('migrations keep the data, and a failed migration changes nothing', () => {
  migrate(db, [{ name: 'notes', migrations: [createNotes] }])
  db.run('insert into notes values (?)', 'kept')
  migrate(db, [{ name: 'notes', migrations: [createNotes, addColour] }])
  const failingMigration = 'create table more (id text) strict; insert into nowhere values (1)'
  expect(() =>
    migrate(db, [{ name: 'notes', migrations: [createNotes, addColour, failingMigration] }]),
  ).toThrow('nowhere')
  expect(db.all('select * from notes')).toEqual([{ text: 'kept', colour: 'red' }])
  expect(db.all("select name from sqlite_schema where name = 'more'")).toEqual([])
  expect(() => migrate(db, [{ name: 'notes', migrations: [createNotes] }])).toThrow('newer')
})

test('migrations that were changed after they had run are rejected, even if their text was saved only later', () => {
  migrate(db, [{ name: 'notes', migrations: [createNotes] }])
  db.exec('drop table migration_texts')
  const sameWithComment = `-- The same.\n  ${createNotes}`
  migrate(db, [{ name: 'notes', migrations: [sameWithComment] }])
  const changedMigration = createNotes.replace('text text', 'text text, colour text')
  for (const migrations of [[changedMigration], [changedMigration, addColour]])
    expect(() => migrate(db, [{ name: 'notes', migrations }])).toThrow('migration 1 of "notes" was changed')
  migrate(db, [{ name: 'notes', migrations: [createNotes, addColour] }])
})

test('migrations of all topics run in the order of their days, on existing and on new databases', () => {
  const notes = { name: 'notes', migrations: [createNotes] }
  const counts = {
    name: 'counts',
    migrations: ['create table counts as select count(text) notes from notes'],
  }
  const renameColumn = { day: '2027-01-01', sql: 'alter table notes rename column text to words' }
  const updatedTopics = [{ name: 'notes', migrations: [createNotes, renameColumn] }, counts]
  migrate(db, [notes, counts])
  migrate(db, updatedTopics)
  db.exec('drop table notes; drop table counts; drop table migrations')
  migrate(db, updatedTopics)
  expect(db.all('select words from notes')).toEqual([])
})

/** Creates a database as the first version of the server has left it. */
function insertFirstVersionData(): void {
  const first = topics.map(({ name, migrations = [] }) => ({
    name,
    migrations: migrations.filter((step) => typeof step === 'string'),
  }))
  migrate(db, first)
  db.exec(readFileSync(new URL('older-data.sql', import.meta.url), 'utf8'))
}

test('an update of the server keeps all data of its users', () => {
  const rowsOf = (table: string) => db.all<object>(`select * from ${table}`)
  insertFirstVersionData()
  const tables = db.all<{ name: string }>("select name from sqlite_schema where type = 'table'")
  const olderTables = tables
    .filter(({ name }) => !/^(sqlite_|migrations$)/.test(name))
    .map(({ name }) => ({ name, rows: rowsOf(name) }))
  expect(olderTables.filter(({ rows }) => !rows.length)).toEqual([])

  migrate(db, topics)
  seed(db, topics, '1', new Date())
  for (const { name, rows } of olderTables)
    expect(rowsOf(name), name).toEqual(
      expect.arrayContaining(rows.map((row) => expect.objectContaining(row) as object)),
    )
  expect(db.all('pragma foreign_key_check')).toEqual([])
})

test('stored bricks get the corrected part numbers exactly once, even if the server stops in between', () => {
  insertFirstVersionData()
  const before = ['43722', '41770', '47905', '3001']
  const suggested = '["47905","43723","87087","3005"]'
  for (const number of before)
    db.run(
      `insert into scan_parts select scan_id, ?, position, ?, score, is_available, color_name, color,
         is_transparent, is_print, ?, bbox, crop from scan_parts where scan_id = 'pile' and id = 'brick'`,
      number,
      number,
      suggested,
    )
  const readNumbers = () =>
    db
      .all<{ part_num: string; suggested: string }>(
        `select part_num, suggested from scan_parts where id in (select value from json_each(?)) order by rowid`,
        JSON.stringify(before),
      )
      .map((row) => [row.part_num, row.suggested])

  const run = vi.spyOn(db, 'run').mockImplementation((sql, ...values) => {
    if (values[0] === 'scans' && readNumbers()[0]![0] !== before[0]) throw new Error('stopped')
    return Database.prototype.run.call(db, sql, ...values)
  })
  expect(() => migrate(db, topics)).toThrow('stopped')
  run.mockRestore()
  expect(readNumbers()).toEqual(before.map((number) => [number, suggested]))

  const corrected = ['43723', '41769', '87087', '3001'].map((number) => [number, '["87087","43722","3005"]'])
  for (let start = 0; start < 2; start++) {
    migrate(db, topics)
    expect(readNumbers()).toEqual(corrected)
  }
  expect(db.all('select user_id, source from parts_changes')).toEqual([{ user_id: '1', source: 'current' }])
})

test('photos whose row is deleted are recorded, even if another program deletes it', () => {
  insertFirstVersionData()
  migrate(db, topics)
  const referenced = topics.flatMap(({ photosSql }) =>
    photosSql ? db.all<{ photo: string }>(photosSql) : [],
  )
  const userPhotos = referenced.map(({ photo }) => photo).filter((photo) => /^(photos|scans)/.test(photo))
  expect(userPhotos).toHaveLength(6)
  db.exec('delete from users')
  expect(db.all('select photo from lost_photos')).toEqual(userPhotos.toSorted().map((photo) => ({ photo })))
})

test('the migrations of each topic are sorted by day', () => {
  for (const { name, migrations = [] } of topics) {
    const days = migrations.map((step) => (typeof step === 'string' ? '' : step.day))
    expect(days, name).toEqual(days.toSorted())
    for (const day of days) expect(day, name).toMatch(/^(\d{4}-\d\d-\d\d)?$/)
  }
})

test('a topic is seeded once for each version of the brick data', () => {
  migrate(db, [{ name: 'notes', migrations: [createNotes] }])
  const topic = { name: 'notes', seed: () => void db.run("insert into notes values ('a')") }
  for (const version of ['1', '1', '2']) seed(db, [topic], version, new Date())
  expect(db.all('select * from notes')).toHaveLength(2)
})

test('deleted sample users and posts do not return with a new version of the brick data', () => {
  migrate(db, topics)
  seed(db, topics, '1', new Date())
  const { people, posts } = world()
  const [{ id, username }] = people as [Person]
  db.run('delete from users where id = ?', id)
  db.run('delete from posts where id = ?', posts.find(({ author }) => author !== username)!.id)
  const readIds = () => db.all('select id from users union all select id from posts')
  const before = readIds()
  seed(db, topics, '2', new Date())
  expect(readIds()).toEqual(before)
})

test('a failed transaction is rolled back together with its inner transactions', () => {
  db.exec(createNotes)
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

test('writing still works after a statement has failed', () => {
  db.exec('create table names (name text primary key) strict')
  const add = (name: string) => db.run('insert into names values (?)', name)
  add('a')
  expect(() => add('a')).toThrow('UNIQUE')
  expect(add('b')).toBe(1)
})

test('the write-ahead log is merged into the database regularly, even between reads', () => {
  db.exec('create table texts (text text) strict')
  for (let i = 0; i < 200; i++) {
    db.run('insert into texts values (?)', 'x'.repeat(100_000))
    db.get('select rowid from texts')
  }
  expect(statSync(join(folder, 'server.db')).size).toBeGreaterThan(15e6)
  expect(statSync(join(folder, 'server.db-wal')).size).toBeLessThan(6e6)
})

test('changes are synced to the disk every second, but only one sync runs at a time', async () => {
  const log = await open(join(folder, 'server.db-wal'))
  const sync = vi.spyOn(Object.getPrototypeOf(log) as typeof log, 'sync')
  await log.close()
  try {
    let finishSync = () => {}
    sync.mockImplementation(() => new Promise((resolve) => (finishSync = resolve)))
    db.exec(createNotes)
    const add = () => db.run("insert into notes values ('a')")
    add()
    await expect.poll(() => sync.mock.calls.length).toBe(1)
    add()
    await new Promise((resolve) => setTimeout(resolve, 1500))
    expect(sync).toHaveBeenCalledOnce()
    finishSync()
    await expect.poll(() => sync.mock.calls.length).toBe(2)
    finishSync()
  } finally {
    sync.mockRestore()
  }
})

test('only one process can open the database, until it ends or is killed', async () => {
  db.exec(createNotes)
  const startProcess = (work: string, ...flags: string[]) =>
    spawn(process.execPath, [...flags, '--input-type=module', '-e', work], { stdio: 'pipe' })
  const runAndRead = async (work: string) => String(await buffer(startProcess(work).stdout))
  const path = JSON.stringify(join(folder, 'server.db'))
  const tryToOpen = `import Sqlite from 'libsql'
    try { new Sqlite(${path}).exec('select * from notes'); console.log('seen') } catch (error) { console.log(error.code) }`
  expect(() => new Database(folder)).toThrow('Stop it first')
  expect(await runAndRead(tryToOpen)).toContain('SQLITE_BUSY')
  db.close()
  expect(await runAndRead(tryToOpen)).toContain('seen')

  const openDatabase = `import { Database } from ${JSON.stringify(new URL('database.ts', import.meta.url).href)}
    globalThis.db = new Database(${JSON.stringify(folder)})
    db.run('insert into notes values (?)', 'kept')
    console.log('open')
    setInterval(() => {}, 1000)`
  const otherProcess = startProcess(openDatabase, '--import', 'tsx')
  await once(otherProcess.stdout, 'data')
  expect(() => new Database(folder)).toThrow('Stop it first')
  otherProcess.kill('SIGKILL')
  await once(otherProcess, 'exit')
  db = new Database(folder)
  expect(db.all('select text from notes')).toEqual([{ text: 'kept' }])
})

test('a database that does not match its write-ahead log is rejected and not changed', async () => {
  db.exec(`create table more (text text) strict; ${createNotes}`)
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

  const backupContent = readFileSync(backup)
  writeFileSync(file, backupContent)
  writeFileSync(`${file}-wal`, log)
  expect(() => new Database(folder)).toThrow('do not belong together')
  expect(readFileSync(file).equals(backupContent)).toBe(true)
})

test('values are read as they were written', () => {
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
