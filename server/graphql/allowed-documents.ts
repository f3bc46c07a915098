import type { Database } from '../store/database'
import * as documents from './documents.generated'

/**
 * Returns all operations that the server accepts: those of this version of the app, and those of earlier
 * versions, which some phones still have. Each start saves the current ones in the database.
 */
export function allowedDocuments(db: Database): ReadonlySet<string> {
  db.exec('create table if not exists documents (text text primary key) strict')
  db.transaction(() => {
    for (const { text } of Object.values(documents))
      db.run('insert or ignore into documents (text) values (?)', text)
  })
  return new Set(db.all<{ text: string }>('select text from documents').map(({ text }) => text))
}
