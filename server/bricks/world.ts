import type { LanguageCode } from '../language'
import { readCatalogue, type Colour, type Part } from './catalogue'
import { readData } from './data'
import { readIdeas, type Genre, type Idea } from './ideas'
import { readAvatars, readPeople, readPosts, type Person, type Post } from './people'
import { readAlbums, type Album } from './puzzles'

export * from './catalogue'
export type * from './ideas'
export type * from './people'
export type * from './puzzles'

/** A product line of sets. `themeLogo` returns its logo in each language. */
export interface Theme {
  readonly id: string
  readonly name: string
  readonly picture: string
}

/** A genre that users can filter the ideas feed by. */
interface IdeaGroup {
  readonly id: string
  readonly genre: Genre
  readonly picture: string
}

/** The content that the server ships with. All pictures are paths in `server/pictures`. */
interface World {
  /** By part number. */
  readonly parts: ReadonlyMap<string, Part>
  /** Numbers of removed parts, and the part that replaces each of them. */
  readonly mergedParts: ReadonlyMap<string, string>
  /** By name. */
  readonly colours: ReadonlyMap<string, Colour>
  /** By id. */
  readonly ideas: ReadonlyMap<string, Idea>
  readonly ideaGroups: readonly IdeaGroup[]
  readonly themes: readonly Theme[]
  readonly people: readonly Person[]
  /** Pictures for users who have no profile picture. */
  readonly avatars: readonly string[]
  readonly posts: readonly Post[]
  readonly albums: readonly Album[]
}

export function themeLogo({ id }: Theme, language: LanguageCode): string {
  return `themes/${id}-${language}.webp`
}

let cachedWorld: World | undefined

/** Returns the built-in content, which is read at the first call. */
export function world(): World {
  cachedWorld ??= readWorld()
  return cachedWorld
}

/** Returns the number of the part that has replaced a removed one. Other numbers stay as they are. */
export function currentPartNumber(number: string): string {
  return world().mergedParts.get(number) ?? number
}

/**
 * Returns the id of a built-in person. Don't look for the username in the database: a user may have taken it
 * before the person was added.
 */
export function personId(username: string): string {
  return world().people.find((person) => person.username === username)!.id
}

function readWorld(): World {
  const { parts, mergedParts, colours } = readCatalogue()
  const albums = readAlbums()
  const puzzleIdeaIds = new Set(albums.flatMap(({ puzzles }) => puzzles.map(({ ideaId }) => ideaId)))
  return {
    parts: new Map(parts.map((part) => [part.number, part])),
    mergedParts,
    colours: new Map(colours.map((colour) => [colour.name, colour])),
    ideas: new Map(readIdeas(puzzleIdeaIds).map((idea) => [idea.id, idea])),
    ideaGroups: readData<IdeaGroup[]>('idea-groups.json'),
    themes: readData<Theme[]>('themes.json'),
    people: readPeople(),
    avatars: readAvatars(),
    posts: readPosts(),
    albums,
  }
}
