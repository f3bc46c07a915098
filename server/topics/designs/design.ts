import { randomUUID } from 'node:crypto'
import { world, type Genre, type Idea } from '../../bricks/world'
import type { Database } from '../../store/database'

type Design = Pick<Idea, 'id' | 'title' | 'genre' | 'author' | 'partCount' | 'picture'>

export interface NewDesign {
  readonly author: string
  readonly title: string
  readonly genre: Genre
  readonly notes: string
  readonly partCount: number
  readonly picture: string
}

const rows = `select designs.id, title, genre, username author, part_count partCount, designs.picture
  from designs join users on users.id = author_id`

export function findDesign(db: Database, id: string): Idea | undefined {
  const row = db.get<Design>(`${rows} where designs.id = ?`, id)
  return row && ideaWithoutPages(row)
}

/** What a user designed, the newest first. */
export function designsOf(db: Database, user: string): Idea[] {
  const submitted = db.all<Design>(`${rows} where author_id = ? order by submitted_at desc, designs.id`, user)
  const name = db.get<{ username: string }>('select username from users where id = ?', user)?.username
  const built = [...world().ideas.values()].filter(({ author, secret }) => author === name && !secret)
  return [...submitted.map(ideaWithoutPages), ...built]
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
export function ideaWithoutPages(design: Design): Idea {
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
