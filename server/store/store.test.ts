import { mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { Database } from './database'
import { migrate, seed } from './migrate'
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

test('an update of the server keeps all that its users have', () => {
  const rowsOf = (table: string) => db.all<object>(`select * from ${table}`)
  const first = topics.map(({ name, migrations = [] }) => ({
    name,
    migrations: migrations.filter((step) => typeof step === 'string'),
  }))
  migrate(db, first)
  db.exec(readFileSync(new URL('older-data.sql', import.meta.url), 'utf8'))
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

test('a folder belongs to one running server; what a killed one left is cleared away', () => {
  for (const owner of [process.pid, process.ppid]) {
    writeFileSync(join(folder, 'server.pid'), String(owner))
    expect(() => new Database(folder)).toThrow('already uses')
  }
  db.close()
  // Killed a minute ago; another program has its number now.
  writeFileSync(join(folder, 'server.pid'), String(process.ppid))
  utimesSync(join(folder, 'server.pid'), Date.now() / 1000 - 60, Date.now() / 1000 - 60)
  mkdirSync(join(folder, 'server.db.lock'))
  db = new Database(folder)
  db.exec(first)
})
