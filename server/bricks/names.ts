import type { LanguageCode } from '../language'
import de from './data/names/de.json'
import es from './data/names/es.json'
import fr from './data/names/fr.json'
import ru from './data/names/ru.json'
import zh from './data/names/zh.json'
import type { Idea } from './ideas'

/** Ideas by their slug. Of a kind there may be several words: they are only searched. */
type Names = typeof de

const names: Record<Exclude<LanguageCode, 'en'>, Names> = { de, es, fr, ru, zh }

/** What users submit is called as they have called it. */
export function ideaName({ slug, title }: Idea, language: LanguageCode): string {
  return (language !== 'en' && names[language].ideas[slug as keyof Names['ideas']]) || title
}

/** Words for what it is. */
export function ideaKind({ kind }: Idea, language: LanguageCode): string {
  return (language !== 'en' && names[language].kinds[kind as keyof Names['kinds']]) || kind
}
