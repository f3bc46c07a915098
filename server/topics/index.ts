import { accountsTopic } from '../auth/accounts'
import { app } from './app'
import { designs } from './designs'
import { ideas } from './ideas'
import { media } from './media'
import { pages } from './pages'
import { parts } from './parts'
import { people } from './people'
import { posts } from './posts'
import { puzzles } from './puzzles'
import { scans } from './scans'
import type { Topic } from './topic'
import { transfers } from './transfers'

/**
 * The server creates the tables in this order, so a topic may only refer to tables of the topics above it.
 */
export const topics: readonly Topic[] = [
  accountsTopic,
  media,
  scans,
  ideas,
  parts,
  people,
  designs,
  posts,
  puzzles,
  transfers,
  app,
  pages,
]
