import type { Database } from '../store/database'
import type { Route } from '../http/router'
import type { Resolvers } from '../schema.generated'

/** SQL, and the day on which it was written: "2027-01-31". The first ones, in which tables are made, have none. */
export type Migration = string | { readonly day: string; readonly sql: string }

/** One subject of the server: its tables, its resolvers and its SQL stand in one folder. */
export interface Topic {
  readonly name: string
  readonly resolvers?: Resolvers
  /**
   * Run once each, over all topics by their day. Later changes are added at the end, with theirs. What belongs to a
   * user refers to `users on delete cascade`: so it goes with the account, and moves when two accounts become one.
   */
  readonly migrations?: readonly Migration[]
  /** Adds what the brick world brings and is not there yet. */
  readonly seed?: (db: Database, now: Date) => void
  /** SQL that lists each `photo` that the topic still needs. Where a row of it may go, a trigger notes the photo. */
  readonly photosSql?: string
  /** What is asked without GraphQL. */
  readonly routes?: readonly Route[]
}
