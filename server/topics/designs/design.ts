import { randomUUID } from 'node:crypto'
import { world, type Genre, type Idea } from '../../bricks/world'
import type { Context } from '../../context'
import { notFound } from '../../graphql/errors'
import type { Database } from '../../store/database'
import { hiddenUsersSql } from '../people/blocks'
import { addReport } from '../posts/reports'

type Design = Pick<Idea, 'id' | 'title' | 'genre' | 'author' | 'partCount' | 'picture' | 'notes'>

export interface NewDesign {
  readonly author: string
  readonly title: string
  readonly genre: Genre
  readonly notes: string
  readonly partCount: number
  readonly picture: string
}

/** Who looks; nobody when it is somebody who has not signed in. */
export type Viewer = Pick<Context, 'db'> & { readonly userId?: string }

/** `?1` is the one who looks: they don't see what they have reported, nor anything of who is hidden from them. */
const selectVisibleDesigns = `
  select designs.id, title, genre, username author, notes, part_count partCount, designs.picture
  from designs join users on users.id = author_id
  where designs.id not in (select design_id from design_reports where user_id = ?1)
    and author_id not in (${hiddenUsersSql})`

export function findDesign({ db, userId = '' }: Viewer, id: string): Idea | undefined {
  const row = db.get<Design>(`${selectVisibleDesigns} and designs.id = ?2`, userId, id)
  return row && ideaFromDesign(row)
}

/** They are read as a whole, also to be counted. */
const maxDesigns = 1000

/** What a user designed, the newest first. */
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

/** `sentHash`: of all that was sent. undefined: the same is there already, because its answer was lost on the way. */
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

/** Only one's own. Its photo goes along. */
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

/** Also what one has reported already, and so doesn't see any more. */
export function reportDesign(context: Context, id: string, reason: string): void {
  const { db, userId } = context
  const design = db.get<{ author: string }>('select author_id author from designs where id = ?', id)
  const isReported = db.get('select 1 from design_reports where user_id = ? and design_id = ?', userId, id)
  if (!design || design.author === userId || !(isReported || findDesign(context, id)))
    throw notFound('This idea')
  addReport(context, { kind: 'idea', id, author: design.author }, reason)
}

/** Submitted with a photo alone, so there are no parts to match and no pages to follow. */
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
