import { randomUUID } from 'node:crypto'
import { world, type Genre, type Idea } from '../../bricks/world'
import type { Database } from '../../store/database'

interface DesignRow {
  readonly id: string
  readonly title: string
  readonly genre: Genre
  readonly author: string
  readonly part_count: number
  readonly picture: string
}

export interface NewDesign {
  readonly author: string
  readonly title: string
  readonly genre: Genre
  readonly notes: string
  readonly partCount: number
  readonly picture: string
}

const rows = `select designs.id, title, genre, username author, part_count, designs.picture
  from designs join users on users.id = author_id`

export function findDesign(db: Database, id: string): Idea | undefined {
  const row = db.get<DesignRow>(`${rows} where designs.id = ?`, id)
  return row && toIdea(row)
}

/** What a user designed, the newest first. */
export function designsOf(db: Database, user: string): Idea[] {
  const submitted = db.all<DesignRow>(
    `${rows} where author_id = ? order by submitted_at desc, designs.id`,
    user,
  )
  const name = db.get<{ username: string }>('select username from users where id = ?', user)?.username
  const built = [...world().ideas.values()].filter(({ author, secret }) => author === name && !secret)
  return [...submitted.map(toIdea), ...built]
}

export function addDesign(db: Database, design: NewDesign, now: Date): string {
  const id = randomUUID()
  db.run(
    `insert into designs (id, author_id, title, genre, notes, part_count, picture, submitted_at)
     values (?, ?, ?, ?, ?, ?, ?, ?)`,
    id,
    design.author,
    design.title,
    design.genre,
    design.notes,
    design.partCount,
    design.picture,
    now.toISOString(),
  )
  return id
}

/** Submitted with a photo alone, so there are no parts to match and no pages to follow. */
function toIdea({ id, title, genre, author, part_count, picture }: DesignRow): Idea {
  return {
    id,
    slug: id,
    type: 'pom_moc',
    title,
    genre,
    kind: '',
    author,
    set: null,
    parent: null,
    children: [],
    partCount: part_count,
    parts: [],
    pages: [],
    picture,
    morePictures: [],
    secret: false,
  }
}
