import type { HttpRequest } from './http/request'
import { resolveLocale, supportedLanguageCodes, type LanguageCode } from '../src/l10n/locale'
import { catalogueName } from '../src/l10n/catalogue-names'
import type { Text } from '../src/l10n/languages'
import de from '../src/l10n/texts/de.json'
import es from '../src/l10n/texts/es.json'
import fr from '../src/l10n/texts/fr.json'
import ru from '../src/l10n/texts/ru.json'
import zh from '../src/l10n/texts/zh.json'

export { supportedLanguageCodes, type LanguageCode }

const texts: Partial<Record<LanguageCode, Readonly<Record<Text, string>>>> = { de, es, fr, ru, zh }

/** Translates a text of the app. The English text is the key. */
export function translate(text: Text, language: LanguageCode): string {
  return texts[language]?.[text] ?? text
}

/** Translates the name of a part, a colour or a category. */
export function translateName(name: string, language: LanguageCode): string {
  return catalogueName((text) => translate(text, language), name)
}

/** Returns the language from the `lang` parameter, or the best one that the browser accepts. */
export function languageOf(request: HttpRequest): LanguageCode {
  const requested = new URL(request.url).searchParams.get('lang')
  // Reads at most 20 entries. Browsers send only a few, and thousands would keep the server busy.
  const accepted = (request.headers.get('accept-language') ?? '')
    .split(',', 20)
    .map((entry) => {
      const [tag = '', quality] = entry.split(';q=')
      return { tag: tag.trim(), quality: Number(quality ?? 1) }
    })
    .sort((a, b) => b.quality - a.quality)
  return resolveLocale([...(requested ? [requested] : []), ...accepted.map(({ tag }) => tag)])
}
