import type { Database } from '../store/database'
import * as documents from './documents.generated'

/**
 * All that the app asks, also as some phones still have it from before an update: they got it from this server, which
 * remembers what each of its versions asked.
 */
export function allowedDocuments(db: Database): ReadonlySet<string> {
  db.exec('create table if not exists documents (text text primary key) strict')
  db.transaction(() => {
    for (const { text } of Object.values(documents))
      db.run('insert or ignore into documents (text) values (?)', text)
  })
  return new Set(db.all<{ text: string }>('select text from documents').map(({ text }) => text))
}
