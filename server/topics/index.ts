import { accountsTopic } from '../auth/accounts'
import { ideas } from './ideas'
import { media } from './media'
import { parts } from './parts'
import { scans } from './scans'
import type { Topic } from './topic'

/** In the order in which their tables are made: a topic refers only to those above it. */
export const topics: readonly Topic[] = [accountsTopic, media, scans, ideas, parts]
