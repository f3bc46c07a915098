import type { Topic } from '../topics/topic'
import type { Database } from './database'
import { StartError } from '../start-error'

/**
 * Brings the tables of every topic up to date, in the order of time: so a new migration finds the tables as all older
 * ones left them, on a first start too. One that was released is never changed, only followed.
 */
export function migrate(db: Database, topics: readonly Topic[]): void {
  db.exec('create table if not exists migrations (topic text primary key, done integer not null) strict')
  const steps = topics.flatMap(({ name, migrations = [] }) => {
    const done = db.get<{ done: number }>('select done from migrations where topic = ?', name)?.done ?? 0
    if (done > migrations.length)
      throw new StartError(
        `The data is newer than this server: ${name} has ${done} migrations. "git pull" brings the newer one.`,
      )
    return migrations
      .map((step, before) => ({
        name,
        number: before + 1,
        ...(typeof step === 'string' ? { day: '', sql: step } : step),
      }))
      .slice(done)
  })
  for (const { name, number, sql } of steps.toSorted((a, b) => Number(a.day > b.day) - Number(a.day < b.day)))
    db.transaction(() => {
      db.exec(sql)
      db.run('insert or replace into migrations (topic, done) values (?, ?)', name, number)
    })
}

/** Runs after a change of the brick world as well, so a topic's seed only adds what is missing. */
export function seed(db: Database, topics: readonly Topic[], version: string, now: Date): void {
  db.exec('create table if not exists seeded (version text primary key) strict')
  if (db.get('select 1 from seeded where version = ?', version)) return
  db.transaction(() => {
    for (const topic of topics) topic.seed?.(db, now)
    db.run('delete from seeded')
    db.run('insert into seeded (version) values (?)', version)
  })
}
