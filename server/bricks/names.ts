import type { LanguageCode } from '../language'
import de from './data/names/de.json'
import es from './data/names/es.json'
import fr from './data/names/fr.json'
import ru from './data/names/ru.json'
import zh from './data/names/zh.json'
import type { Idea } from './ideas'

/** Ideas by their slug. Of a kind there may be several words: they are only searched. */
type NameTranslations = typeof de

const translations: Record<Exclude<LanguageCode, 'en'>, NameTranslations> = { de, es, fr, ru, zh }

/** What users submit is called as they have called it. */
export function ideaName({ slug, title }: Idea, language: LanguageCode): string {
  return (language !== 'en' && translations[language].ideas[slug as keyof NameTranslations['ideas']]) || title
}

/** Words for what it is. */
export function ideaKind({ kind }: Idea, language: LanguageCode): string {
  return (language !== 'en' && translations[language].kinds[kind as keyof NameTranslations['kinds']]) || kind
}
