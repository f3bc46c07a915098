import { world, type Idea } from '../../bricks/world'
import { matches, toWords } from '../search'

/** Every word must begin a word of the idea's name, kind, group, author, theme or set number. */
export function searchIdeas(text: string, setsOnly: boolean): Idea[] {
  const wanted = toWords(text)
  const found = [...world().ideas.values()].filter(
    (idea) => !idea.secret && (!setsOnly || idea.type === 'pom_set') && matches(wanted, wordsOf(idea)),
  )
  const namesIt = (idea: Idea) => (matches(wanted, toWords(idea.title)) ? 0 : 1)
  return found.sort((a, b) => namesIt(a) - namesIt(b) || a.title.localeCompare(b.title))
}

const known = new WeakMap<Idea, string[]>()

function wordsOf(idea: Idea): string[] {
  let words = known.get(idea)
  if (!words) {
    const { title, kind, genre, author, set } = idea
    words = toWords([title, kind, genre, author, set?.theme, set?.number].join(' '))
    known.set(idea, words)
  }
  return words
}
