import type { Idea } from '../../bricks/world'
import type { IdeaMatch } from './match'

/** An idea, for the GraphQL type `POMBuildable`. */
export interface Buildable {
  readonly idea: Idea
  /** Only set in the ideas feed, which compares ideas with the user's parts. */
  readonly match?: IdeaMatch
}
