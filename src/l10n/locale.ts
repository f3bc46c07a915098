/** In the order of the app's language menu. */
export const supportedLanguageCodes = ['en', 'de', 'es', 'fr', 'ru', 'zh'] as const

export type LanguageCode = (typeof supportedLanguageCodes)[number]

/** The name of each language in that language, so that every user recognises theirs. */
export const languageNames: Record<LanguageCode, string> = {
  en: 'English',
  de: 'Deutsch',
  es: 'Español',
  fr: 'Français',
  ru: 'Русский',
  zh: '中文',
}

const mainCountries: Record<LanguageCode, string> = {
  en: 'US',
  de: 'DE',
  es: 'ES',
  fr: 'FR',
  ru: 'RU',
  zh: 'CN',
}

export function isSupportedLanguage(code: unknown): code is LanguageCode {
  return supportedLanguageCodes.includes(code as LanguageCode)
}

/**
 * Returns the best supported language for the user's preferred locales, such as `navigator.languages`, or
 * English if none matches.
 */
export function resolveLocale(preferred: readonly string[]): LanguageCode {
  /** Language of the previous locale, if the app supports it. */
  let sameLanguage: LanguageCode | undefined
  /** Main language of the user's country, such as German for "pl-DE". Used if no language is supported. */
  let sameCountry: LanguageCode | undefined

  // The first locale wins if its language is supported. Among the others, "de-DE" wins over an "en-GB"
  // directly before it, because DE is the main country of German, but GB is not that of English.
  for (const [position, { language, region }] of preferred.flatMap(parseLocale).entries()) {
    const supported = isSupportedLanguage(language) ? language : undefined
    if (supported && (position === 0 || mainCountries[supported] === region)) return supported
    if (sameLanguage) return sameLanguage
    sameLanguage = supported
    sameCountry ??= supportedLanguageCodes.find((code) => mainCountries[code] === region)
  }
  return sameLanguage ?? sameCountry ?? 'en'
}

/** Returns an empty array for an invalid locale. */
function parseLocale(tag: string): Intl.Locale[] {
  try {
    return [new Intl.Locale(tag.replaceAll('_', '-'))]
  } catch {
    return []
  }
}
