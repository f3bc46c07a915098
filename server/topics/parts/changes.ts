import type { Context } from '../../context'
import type { SnBDataSource } from '../../schema.generated'

const dataSources: Readonly<Record<string, SnBDataSource>> = {
  current: 'CURRENT',
  pocket: 'POM',
  set: 'COLLECTION',
}

/** A scan is written anew whenever its parts are: `recountParts` does so. */
function createChangeTrigger(event: 'insert' | 'update' | 'delete', table: 'scans' | 'owned_sets'): string {
  const rows = { insert: ['new'], update: ['old', 'new'], delete: ['old'] }[event]
  const source = (row: string) => (table === 'scans' ? `${row}.kind` : "'set'")
  // Not "or replace": who fires a trigger with "or ignore" would have that hold in here too.
  const steps = rows.map(
    (row) => `
      delete from parts_changes where user_id = ${row}.user_id and source = ${source(row)};
      insert into parts_changes (user_id, source) select id, ${source(row)} from users where id = ${row}.user_id;`,
  )
  return `create trigger ${table}_${event} after ${event} on ${table} begin ${steps.join('')} end;`
}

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

/** When the user's bricks have last changed, by where they lie: numbers that only rise, and that no other user has. */
export function readPartsVersions({ db, userId }: Context): Partial<Record<SnBDataSource, number>> {
  const changes = db.all<{ source: string; number: number }>(
    "select source, number from parts_changes where user_id = ? and source <> 'draft'",
    userId,
  )
  return Object.fromEntries(changes.map(({ source, number }) => [dataSources[source], number]))
}
