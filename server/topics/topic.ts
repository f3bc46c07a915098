import type { Database } from '../store/database'
import type { Route } from '../http/router'
import type { Resolvers } from '../schema.generated'

/**
 * SQL that changes the tables. `day`: the day it was written, such as "2027-01-31", which decides the order
 * of migrations. The oldest ones have no day.
 */
export type Migration = string | { readonly day: string; readonly sql: string }

/**
 * A feature area of the server, such as scans or posts. Its folder contains its tables, resolvers and routes.
 */
export interface Topic {
  readonly name: string
  readonly resolvers?: Resolvers
  /**
   * Each migration runs once, ordered by day across all topics. Add new ones at the end. Tables with data of
   * users must refer to `users on delete cascade`: their rows are then deleted with the user, and moved when
   * two users are merged.
   */
  readonly migrations?: readonly Migration[]
  /** Adds built-in data that is missing in the database. */
  readonly seed?: (db: Database, now: Date) => void
  /**
   * SQL that selects all photos in the topic's tables, as the column `photo`. These tables also need the
   * triggers of the media topic, which find photos that are no longer used.
   */
  readonly photosSql?: string
  /** HTTP routes besides the GraphQL endpoint. */
  readonly routes?: readonly Route[]
}
