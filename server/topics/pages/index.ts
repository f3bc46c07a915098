import type { Topic } from '../topic'

/** The pages that the app opens beside its own screens. */
export const pages: Topic = { name: 'pages' }
