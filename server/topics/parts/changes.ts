import type { Context } from '../../context'
import type { SnBDataSource } from '../../schema.generated'

const dataSources: Readonly<Record<string, SnBDataSource>> = {
  current: 'CURRENT',
  pocket: 'POM',
  set: 'COLLECTION',
}

/**
 * Creates a trigger that gives the user's bricks a new version. Changes to single bricks fire it as well,
 * because `recountBricks` then updates their scan.
 */
function createChangeTrigger(event: 'insert' | 'update' | 'delete', table: 'scans' | 'owned_sets'): string {
  const rows = { insert: ['new'], update: ['old', 'new'], delete: ['old'] }[event]
  const source = (row: string) => (table === 'scans' ? `${row}.kind` : "'set'")
  // Deletes the row and inserts a new one. "insert or replace" is not reliable in a trigger: SQLite applies
  // the conflict clause of the statement that has fired the trigger, such as "or ignore".
  const steps = rows.map(
    (row) => `
      delete from parts_changes where user_id = ${row}.user_id and source = ${source(row)};
      insert into parts_changes (user_id, source) select id, ${source(row)} from users where id = ${row}.user_id;`,
  )
  return `create trigger ${table}_${event} after ${event} on ${table} begin ${steps.join('')} end;`
}

/**
 * Inserting a scan needs no trigger: each scan begins as a draft, and `readPartsVersions` returns no version
 * for drafts.
 */
export const partsChangesMigration = {
  day: '2027-01-01',
  sql: `create table parts_changes (
      number integer primary key autoincrement,
      user_id text not null references users on delete cascade,
      source text not null,
      unique (user_id, source)
    ) strict;
    ${createChangeTrigger('update', 'scans')}
    ${createChangeTrigger('delete', 'scans')}
    ${createChangeTrigger('insert', 'owned_sets')}
    ${createChangeTrigger('update', 'owned_sets')}
    ${createChangeTrigger('delete', 'owned_sets')}`,
}

/**
 * Returns the version of the user's bricks in each source, so that clients can detect stale responses. A
 * version is a number that only increases and is unique across all users.
 */
export function readPartsVersions({ db, userId }: Context): Partial<Record<SnBDataSource, number>> {
  const changes = db.all<{ source: string; number: number }>(
    "select source, number from parts_changes where user_id = ? and source <> 'draft'",
    userId,
  )
  return Object.fromEntries(changes.map(({ source, number }) => [dataSources[source], number]))
}
