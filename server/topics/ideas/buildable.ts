import type { Idea } from '../../bricks/world'
import type { SnBDataSource } from '../../schema.generated'

/** An idea as an answer shows it. */
export interface Buildable {
  readonly idea: Idea
  /** Whose parts the list around it was matched against. */
  readonly source?: SnBDataSource
}
