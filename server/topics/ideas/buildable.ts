import type { Idea } from '../../bricks/world'
import type { IdeaMatch } from './match'

/** An idea as an answer shows it. */
export interface Buildable {
  readonly idea: Idea
  /** In the feed, which matches ideas with what the user has. */
  readonly match?: IdeaMatch
}
