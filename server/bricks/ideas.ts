import { readAllData, readData, stableId } from './data'

export const genres = [
  'Animals',
  'Buildings',
  'Cars',
  'Characters',
  'Monsters',
  'Planes',
  'Plants',
  'Robots',
  'Ships',
] as const
export type Genre = (typeof genres)[number]

type IdeaType = 'pom_set' | 'pom_moc' | 'pom_item'

/** Quantity of a part in one colour. */
export interface PartCount {
  readonly part: string
  readonly colour: string
  readonly quantity: number
}

interface InstructionPage {
  /** Index of the page, from 0. */
  readonly number: number
  /** Bricks that this page adds. Empty on the last page, which shows the finished model. */
  readonly parts: readonly PartCount[]
  readonly picture: string
}

/**
 * Something that users can build: a set from a theme (`pom_set`), a design with an author (`pom_moc`), or a
 * model without either (`pom_item`).
 */
export interface Idea {
  readonly id: string
  readonly slug: string
  readonly type: IdeaType
  readonly title: string
  readonly genre: Genre
  /** Kind of object, such as "Lighthouse". */
  readonly kind: string
  /** Username of the designer. */
  readonly author: string | null
  readonly set: { readonly number: string; readonly year: number; readonly theme: string } | null
  /** Id of the set that contains this idea. */
  readonly parent: string | null
  /** Ids of the ideas that make up this set. The set has all their parts and pages. */
  readonly children: readonly string[]
  readonly partCount: number
  readonly parts: readonly PartCount[]
  readonly pages: readonly InstructionPage[]
  readonly picture: string
  readonly morePictures: readonly string[]
  /**
   * Whether the idea belongs to a puzzle. Players have to find out what it is, so it is hidden from the ideas
   * feed and the search.
   */
  readonly secret: boolean
  /** Notes for builders. Only ideas that users have submitted have them. */
  readonly notes?: string
}

/** A model file. Each step lists the bricks that it adds. */
interface ModelFile {
  id: string
  name: string
  genre: Genre
  kind: string
  author?: string
  set?: Idea['set']
  steps: { part: string; colour: string }[][]
}

interface SetFile {
  id: string
  name: string
  genre: Genre
  kind: string
  set: NonNullable<Idea['set']>
  children: string[]
}

/** Reads all sets and models. Those in `puzzleIdeaIds` become secret. */
export function readIdeas(puzzleIdeaIds: ReadonlySet<string>): Idea[] {
  const sets = readData<SetFile[]>('sets.json')
  const parentOf = new Map(sets.flatMap((set) => set.children.map((child) => [child, ideaId(set.id)])))
  const models = readAllData<ModelFile>('models').map((model) =>
    ideaFromModel(model, parentOf.get(model.id), puzzleIdeaIds),
  )
  const modelsBySlug = new Map(models.map((model) => [model.slug, model]))
  return [...sets.map((set) => ideaFromSet(set, modelsBySlug)), ...models]
}

export function ideaId(slug: string): string {
  return stableId(`idea/${slug}`)
}

function ideaFromModel(
  model: ModelFile,
  parent: string | undefined,
  puzzleIdeaIds: ReadonlySet<string>,
): Idea {
  const id = ideaId(model.id)
  const picture = `ideas/${model.id}.webp`
  const secret = puzzleIdeaIds.has(id)
  return {
    id,
    slug: model.id,
    type: model.set ? 'pom_set' : model.author ? 'pom_moc' : 'pom_item',
    title: model.name,
    genre: model.genre,
    kind: model.kind,
    author: model.author ?? null,
    set: model.set ?? null,
    parent: parent ?? null,
    children: [],
    partCount: model.steps.flat().length,
    parts: mergeEqualParts(model.steps.flat().map((brick) => ({ ...brick, quantity: 1 }))),
    pages: [
      ...model.steps.map((step, number) => ({
        number,
        parts: mergeEqualParts(step.map((brick) => ({ ...brick, quantity: 1 }))),
        // Puzzles have no pictures of their steps, because players find out the steps themselves.
        picture: secret ? picture : `steps/${model.id}/${String(number + 1).padStart(2, '0')}.webp`,
      })),
      { number: model.steps.length, parts: [], picture },
    ],
    picture,
    morePictures: [],
    secret,
  }
}

function ideaFromSet(set: SetFile, models: Map<string, Idea>): Idea {
  const children = set.children.map((slug) => {
    const child = models.get(slug)
    if (!child) throw new Error(`The set ${set.id} names a model that does not exist: ${slug}`)
    return child
  })
  const picture = `ideas/${set.id}.webp`
  const pages = [...children.flatMap((child) => child.pages), { parts: [], picture }]
  return {
    id: ideaId(set.id),
    slug: set.id,
    type: 'pom_set',
    title: set.name,
    genre: set.genre,
    kind: set.kind,
    author: null,
    set: set.set,
    parent: null,
    children: children.map((child) => child.id),
    partCount: children.reduce((sum, child) => sum + child.partCount, 0),
    parts: mergeEqualParts(children.flatMap((child) => child.parts)),
    pages: pages.map((page, number) => ({ ...page, number })),
    picture,
    morePictures: children.map((child) => child.picture),
    secret: false,
  }
}

/** Adds up the quantities of equal parts in the same colour. */
function mergeEqualParts(parts: readonly PartCount[]): PartCount[] {
  const counts = new Map<string, PartCount>()
  for (const { part, colour, quantity } of parts) {
    const key = `${part}/${colour}`
    counts.set(key, { part, colour, quantity: (counts.get(key)?.quantity ?? 0) + quantity })
  }
  return [...counts.values()]
}
