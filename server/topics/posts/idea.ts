import type { Genre, Idea } from '../../bricks/world'
import type { Database } from '../../store/database'
import { ideaFromDesign, type Viewer } from '../designs/design'
import { tryFindIdea } from '../ideas/find'
import type { Post } from './post'

/**
 * What a post shows. When the idea is gone, the post keeps its title and picture, and the idea has no id. For the photo of
 * an idea that a user had sent in stands the post itself.
 */
export function ideaOfPost(context: Viewer, { ideaId, picture }: Post): Idea {
  const idea = tryFindIdea(context, ideaId)
  if (idea) return idea
  const savedIdea = context.db.get<{ title: string; genre: Genre; partCount: number; picture: string }>(
    'select title, genre, part_count partCount, picture from posted_ideas where id = ?',
    ideaId,
  )
  return ideaFromDesign({
    title: '',
    genre: 'Characters',
    partCount: 0,
    ...savedIdea,
    picture: savedIdea?.picture || picture,
    id: '',
    author: null,
  })
}

export function savePostedIdea(db: Database, { id, title, genre, partCount, picture, notes }: Idea): void {
  db.run(
    'insert or replace into posted_ideas (id, title, genre, part_count, picture) values (?, ?, ?, ?, ?)',
    id,
    title,
    genre,
    partCount,
    notes === undefined ? picture : '',
  )
}
