import type { LanguageCode } from '../language'
import de from './data/names/de.json'
import es from './data/names/es.json'
import fr from './data/names/fr.json'
import ru from './data/names/ru.json'
import zh from './data/names/zh.json'
import type { Idea } from './ideas'

/**
 * Translated names of the ideas, by slug, and translations of what an idea shows, such as "Apple". Only the
 * search uses the latter, so they may contain synonyms, such as "Apfel Obst".
 */
type NameTranslations = typeof de

const translations: Record<Exclude<LanguageCode, 'en'>, NameTranslations> = { de, es, fr, ru, zh }

/** Returns the translated name. Ideas from users only have their original title. */
export function ideaName({ slug, title }: Idea, language: LanguageCode): string {
  return (language !== 'en' && translations[language].ideas[slug as keyof NameTranslations['ideas']]) || title
}

/** Returns the translated words for the kind of the idea. */
export function ideaKind({ kind }: Idea, language: LanguageCode): string {
  return (language !== 'en' && translations[language].kinds[kind as keyof NameTranslations['kinds']]) || kind
}
