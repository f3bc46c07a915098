import { ideaKind, ideaName } from '../../bricks/names'
import { world, type Idea } from '../../bricks/world'
import { translateName, type LanguageCode } from '../../language'
import { matchesAllWords, toSearchWords } from '../search'

interface Entry {
  readonly idea: Idea
  /** Of its name. */
  readonly name: readonly string[]
  readonly all: readonly string[]
}

/**
 * Every word must begin a word of the idea's name, kind, group, author, theme or set number, in English or in the
 * user's language. What is called so comes first.
 */
export function searchIdeas(text: string, setsOnly: boolean, language: LanguageCode): Idea[] {
  const wanted = toSearchWords(text)
  const found = entriesIn(language).filter(
    ({ idea, all }) => (!setsOnly || idea.type === 'pom_set') && matchesAllWords(wanted, all),
  )
  const named = new Set(found.filter(({ name }) => matchesAllWords(wanted, name)))
  return [...named, ...found.filter((entry) => !named.has(entry))].map(({ idea }) => idea)
}

const entriesCache = new Map<LanguageCode, readonly Entry[]>()

/** In the order of their names. */
function entriesIn(language: LanguageCode): readonly Entry[] {
  let entries = entriesCache.get(language)
  if (!entries) {
    const nameOf = (idea: Idea) => ideaName(idea, language)
    entries = [...world().ideas.values()]
      .filter(({ secret }) => !secret)
      .sort((one, other) => nameOf(one).localeCompare(nameOf(other), language))
      .map((idea) => {
        const { title, kind, genre, author, set } = idea
        const theme = set?.theme ?? ''
        const name = toSearchWords(nameOf(idea))
        const groups = [genre, theme].flatMap((group) => [group, translateName(group, language)])
        const others = [title, kind, ideaKind(idea, language), ...groups, author, set?.number]
        return { idea, name, all: [...name, ...others.flatMap((words) => toSearchWords(words ?? ''))] }
      })
    entriesCache.set(language, entries)
  }
  return entries
}
