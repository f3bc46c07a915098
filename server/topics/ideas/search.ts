import { ideaKind, ideaName } from '../../bricks/names'
import { world, type Idea } from '../../bricks/world'
import { translate, translateName, type LanguageCode } from '../../language'
import { matchesAllWords, removeArticles, toSearchWords } from '../search'

interface SearchEntry {
  readonly idea: Idea
  readonly nameWords: readonly string[]
  readonly allWords: readonly string[]
}

/**
 * Finds ideas by a search text. Each word must be the beginning of a word in the idea's name, kind, genre,
 * author, theme or set number, in English or in the user's language. Ideas that match by name come first.
 */
export function searchIdeas(text: string, setsOnly: boolean, language: LanguageCode): Idea[] {
  const wanted = removeArticles(toSearchWords(text))
  const matches = entriesIn(language).filter(
    ({ idea, allWords }) => (!setsOnly || idea.type === 'pom_set') && matchesAllWords(wanted, allWords),
  )
  const nameMatches = new Set(matches.filter(({ nameWords }) => matchesAllWords(wanted, nameWords)))
  return [...nameMatches, ...matches.filter((entry) => !nameMatches.has(entry))].map(({ idea }) => idea)
}

const entriesCache = new Map<LanguageCode, readonly SearchEntry[]>()

/** Returns the searchable ideas, sorted by name. */
function entriesIn(language: LanguageCode): readonly SearchEntry[] {
  let entries = entriesCache.get(language)
  if (!entries) {
    const nameOf = (idea: Idea) => ideaName(idea, language)
    entries = [...world().ideas.values()]
      .filter(({ secret }) => !secret)
      .sort((one, other) => nameOf(one).localeCompare(nameOf(other), language))
      .map((idea) => {
        const { title, kind, genre, author, set } = idea
        const theme = set?.theme ?? ''
        const nameWords = toSearchWords(nameOf(idea))
        const groups = [genre, theme].flatMap((group) => [group, translateName(group, language)])
        // Also finds "T340", and "Set #T-340", as the page of the set shows it.
        const numbers = set && `${translate('Set', language)} ${set.number} ${set.number.replace('-', '')}`
        const otherTexts = [title, kind, ideaKind(idea, language), ...groups, author, numbers]
        const otherWords = otherTexts.flatMap((text) => toSearchWords(text ?? ''))
        return { idea, nameWords, allWords: [...nameWords, ...otherWords] }
      })
    entriesCache.set(language, entries)
  }
  return entries
}
