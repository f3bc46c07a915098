import { randomUUID } from 'node:crypto'
import { world, type Genre, type Idea } from '../../bricks/world'
import type { Context } from '../../context'
import { notFound } from '../../graphql/errors'
import type { Database } from '../../store/database'
import { hiddenUsersSql } from '../people/blocks'
import { addReport } from '../posts/reports'

type Design = Pick<Idea, 'id' | 'title' | 'genre' | 'author' | 'partCount' | 'picture' | 'notes'>

interface NewDesign {
  readonly author: string
  readonly title: string
  readonly genre: Genre
  readonly notes: string
  readonly partCount: number
  readonly picture: string
}

/** The user who requests something. Without `userId`, nobody is signed in. */
export type Viewer = Pick<Context, 'db'> & { readonly userId?: string }

/**
 * SQL for the designs that the user `?1` may see: not those that they have reported, nor those by users who
 * are hidden from them.
 */
const selectVisibleDesigns = `
  select designs.id, title, genre, username author, notes, part_count partCount, designs.picture
  from designs join users on users.id = author_id
  where designs.id not in (select design_id from design_reports where user_id = ?1)
    and author_id not in (${hiddenUsersSql})`

export function findDesign({ db, userId = '' }: Viewer, id: string): Idea | undefined {
  const row = db.get<Design>(`${selectVisibleDesigns} and designs.id = ?2`, userId, id)
  return row && ideaFromDesign(row)
}

/** Maximum number of listed designs. All of them are read even to count them or to return a single page. */
const maxDesigns = 1000

/** Returns the ideas by a user: the submitted ones, newest first, and then the built-in ones. */
export function designsOf({ db, userId = '' }: Viewer, user: string): Idea[] {
  const submitted = db.all<Design>(
    `${selectVisibleDesigns} and author_id = ?2 order by submitted_at desc, designs.id limit ${maxDesigns}`,
    userId,
    user,
  )
  const name = world().people.find(({ id }) => id === user)?.username
  const builtIn = [...world().ideas.values()].filter(({ author, secret }) => author === name && !secret)
  return [...submitted.map(ideaFromDesign), ...builtIn]
}

/**
 * Saves a submitted idea and returns its id. Returns undefined if the idea is saved already, because users
 * submit it again if the response was lost. `sentHash`: hash of everything that the user has sent.
 */
export function addDesign(
  db: Database,
  design: NewDesign,
  now: Date,
  sentHash: string | null = null,
): string | undefined {
  const id = randomUUID()
  const isNew = db.run(
    `insert into designs (id, author_id, title, genre, notes, part_count, picture, submitted_at, sent_hash)
     values (?, ?, ?, ?, ?, ?, ?, ?, ?) on conflict (author_id, sent_hash) do nothing`,
    id,
    design.author,
    design.title,
    design.genre,
    design.notes,
    design.partCount,
    design.picture,
    now.toISOString(),
    sentHash,
  )
  return isNew ? id : undefined
}

/** Deletes a design of the signed-in user, together with its photo. */
export async function deleteDesign({ db, userId, pictures }: Context, id: string): Promise<void> {
  const design = db.get<{ picture: string }>(
    'select picture from designs where id = ? and author_id = ?',
    id,
    userId,
  )
  if (!design) throw notFound('This idea')
  db.run('delete from designs where id = ?', id)
  await pictures.removePhoto(design.picture)
}

/**
 * Reports a design and hides it from the signed-in user. The same user can report it again with the reason
 * `block_user`, which blocks the author.
 */
export function reportDesign(context: Context, id: string, reason: string): void {
  const { db, userId } = context
  const design = db.get<{ author: string }>('select author_id author from designs where id = ?', id)
  const isReported = db.get('select 1 from design_reports where user_id = ? and design_id = ?', userId, id)
  if (!design || design.author === userId || !(isReported || findDesign(context, id)))
    throw notFound('This idea')
  addReport(context, { kind: 'idea', id, author: design.author }, reason)
}

/** Users submit designs with a photo only, so there are neither parts nor instructions. */
export function ideaFromDesign(design: Design): Idea {
  return {
    ...design,
    slug: design.id,
    type: 'pom_moc',
    kind: '',
    set: null,
    parent: null,
    children: [],
    parts: [],
    pages: [],
    morePictures: [],
    secret: false,
  }
}
