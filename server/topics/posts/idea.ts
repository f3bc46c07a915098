import { world, type Genre, type Idea } from '../../bricks/world'
import type { Database } from '../../store/database'
import { ideaFromDesign, type Viewer } from '../designs/design'
import { tryFindIdea } from '../ideas/find'
import type { Post } from './post'

/**
 * Returns the idea that a post shows. If the idea was deleted, the result has an empty id, and the title and
 * picture that `savePostedIdea` has saved. Without a saved picture, it has the photo of the post.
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

/**
 * Saves the data that posts still show after their idea was deleted. The photo of a submitted idea is left
 * out, because it is deleted with the idea.
 */
export function savePostedIdea(db: Database, { id, title, genre, partCount, picture }: Idea): void {
  db.run(
    'insert or replace into posted_ideas (id, title, genre, part_count, picture) values (?, ?, ?, ?, ?)',
    id,
    title,
    genre,
    partCount,
    world().ideas.has(id) ? picture : '',
  )
}
