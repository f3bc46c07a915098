import type { Topic } from '../topics/topic'
import type { Database } from './database'
import { StartError } from '../start-error'

interface Step {
  readonly topic: string
  readonly number: number
  readonly day: string
  readonly sql: string
}

/**
 * Runs the new migrations of all topics, sorted by `day`. A migration can therefore rely on the tables of all
 * older migrations, even in a new database. Never change a released migration: servers on which it has
 * already run would no longer start. Add a new one instead.
 */
export function migrate(db: Database, topics: readonly Topic[]): void {
  db.exec(`create table if not exists migrations (topic text primary key, done integer not null) strict;
    create table if not exists migration_texts (
      topic text not null,
      number integer not null,
      sql text not null,
      primary key (topic, number)
    ) strict, without rowid`)
  const steps = topics.flatMap(({ name, migrations = [] }) => {
    const done = db.get<{ done: number }>('select done from migrations where topic = ?', name)?.done ?? 0
    if (done > migrations.length)
      throw new StartError(
        'The data is newer than this server. Update the server with "git pull", or restore a backup from before its last update.',
      )
    const all = migrations.map((step, index) => ({
      topic: name,
      number: index + 1,
      ...(typeof step === 'string' ? { day: '', sql: step } : step),
    }))
    for (const step of all.slice(0, done)) assertUnchanged(db, step)
    return all.slice(done)
  })
  for (const step of steps.toSorted((a, b) => Number(a.day > b.day) - Number(a.day < b.day)))
    db.transaction(() => {
      db.exec(step.sql)
      db.run('insert or replace into migrations (topic, done) values (?, ?)', step.topic, step.number)
      saveText(db, step)
    })
}

function assertUnchanged(db: Database, step: Step): void {
  const { topic, number, sql } = step
  const saved = db.get<{ sql: string }>(
    'select sql from migration_texts where topic = ? and number = ?',
    topic,
    number,
  )
  // An older version of the server has run this migration, without saving its SQL.
  if (!saved) return saveText(db, step)
  if (normaliseSql(saved.sql) !== normaliseSql(sql))
    throw new StartError(
      `This version of the server doesn't match the data: migration ${number} of "${topic}" was changed after it had run here. The data is unchanged: return to the previous version of the server.`,
    )
}

function saveText(db: Database, { topic, number, sql }: Step): void {
  db.run('insert or replace into migration_texts (topic, number, sql) values (?, ?, ?)', topic, number, sql)
}

/** Removes comments and line breaks, which don't change the tables. */
function normaliseSql(sql: string): string {
  return sql.replaceAll(/--.*/g, '').replaceAll(/\s+/g, ' ').trim()
}

/**
 * Adds the initial data of all topics. Also runs when the brick data has changed, so the `seed` of a topic
 * must only add what is missing.
 */
export function seed(db: Database, topics: readonly Topic[], version: string, now: Date): void {
  db.exec('create table if not exists seeded (version text primary key) strict')
  if (db.get('select 1 from seeded where version = ?', version)) return
  db.transaction(() => {
    for (const topic of topics) topic.seed?.(db, now)
    db.run('delete from seeded')
    db.run('insert into seeded (version) values (?)', version)
  })
}
