import type { Idea } from '../../bricks/world'
import type { IdeaMatch } from './match'

/** An idea, for the GraphQL type `POMBuildable`. */
export interface Buildable {
  readonly idea: Idea
  /** How many of the idea's parts the user has. Only set in the ideas feed. */
  readonly match?: IdeaMatch
}
