import type { Database } from './database'

interface OrphanedRows {
  readonly child: string
  readonly column: string
  readonly parent: string
  readonly key: string
  readonly action: string
}

/**
 * Removes rows that refer to a deleted row. They are left behind if the operator deletes a user or post with
 * another program without `pragma foreign_keys = on`, and would make every list that contains them fail.
 */
export function removeOrphans(db: Database): void {
  const orphans = db.all<OrphanedRows>(
    `select distinct broken."table" child, link."from" "column", broken.parent, link.on_delete action,
       coalesce(link."to", (select name from pragma_table_info(broken.parent) where pk = 1)) key
     from pragma_foreign_key_check broken join pragma_foreign_key_list(broken."table") link on link.id = broken.fkid`,
  )
  for (const { child, column, parent, key, action } of orphans) {
    const change =
      action === 'SET NULL' ? `update "${child}" set "${column}" = null` : `delete from "${child}"`
    db.run(`${change} where "${column}" not in (select "${key}" from "${parent}")`)
  }
}
