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

/** In the order in which their tables are created: a topic may only refer to tables of those above it. */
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
