import { readFileSync } from 'node:fs'
import type { Database } from '../store/database'
import * as documents from './documents.generated'

/** What the app asked before servers remembered it. */
const first = JSON.parse(
  readFileSync(new URL('first-documents.json', import.meta.url), 'utf8'),
) as readonly string[]

/**
 * All that the app asks, also as some phones still have it from before an update: they got it from this server, which
 * remembers what each of its versions asked.
 */
export function knownDocuments(db: Database): ReadonlySet<string> {
  db.exec('create table if not exists documents (text text primary key) strict')
  db.transaction(() => {
    for (const { text } of Object.values(documents))
      db.run('insert or ignore into documents (text) values (?)', text)
  })
  const kept = db.all<{ text: string }>('select text from documents')
  return new Set([...first, ...kept.map(({ text }) => text)])
}
