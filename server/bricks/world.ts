import type { LanguageCode } from '../language'
import { readCatalogue, type Colour, type Part } from './catalogue'
import { readData } from './data'
import { readIdeas, type Genre, type Idea } from './ideas'
import { readAvatars, readPeople, readPosts, type Person, type Post } from './people'
import { readDecks, type Deck } from './puzzles'

export * from './catalogue'
export type * from './ideas'
export type * from './people'
export type * from './puzzles'

/** What sets are sold under. There is a logo in every language, see `themeLogo`. */
export interface Theme {
  readonly id: string
  readonly name: string
  readonly picture: string
}

/** A filter of the ideas feed. */
interface IdeaGroup {
  readonly id: string
  readonly genre: Genre
  readonly picture: string
}

/** All pictures are paths below `server/pictures`. */
export interface World {
  readonly parts: ReadonlyMap<string, Part>
  readonly colours: ReadonlyMap<string, Colour>
  readonly ideas: ReadonlyMap<string, Idea>
  readonly ideaGroups: readonly IdeaGroup[]
  readonly themes: readonly Theme[]
  readonly people: readonly Person[]
  readonly avatars: readonly string[]
  readonly posts: readonly Post[]
  readonly decks: readonly Deck[]
}

export function themeLogo({ id }: Theme, language: LanguageCode): string {
  return `themes/${id}-${language}.webp`
}

let cachedWorld: World | undefined

/** Read at the first call. Parts go by number, colours by name, ideas by id. */
export function world(): World {
  cachedWorld ??= readWorld()
  return cachedWorld
}

/** Of a person of the brick world. A user may have taken the name before that person came. */
export function personId(username: string): string {
  return world().people.find((person) => person.username === username)!.id
}

function readWorld(): World {
  const { parts, colours } = readCatalogue()
  const decks = readDecks()
  const puzzleIdeaIds = new Set(decks.flatMap(({ puzzles }) => puzzles.map(({ ideaId }) => ideaId)))
  return {
    parts: new Map(parts.map((part) => [part.number, part])),
    colours: new Map(colours.map((colour) => [colour.name, colour])),
    ideas: new Map(readIdeas(puzzleIdeaIds).map((idea) => [idea.id, idea])),
    ideaGroups: readData<IdeaGroup[]>('idea-groups.json'),
    themes: readData<Theme[]>('themes.json'),
    people: readPeople(),
    avatars: readAvatars(),
    posts: readPosts(),
    decks,
  }
}
