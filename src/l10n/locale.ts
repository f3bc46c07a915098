/** In the order in which they are offered. The first one is the language of the keys. */
export const supportedLanguageCodes = ['en', 'de', 'es', 'fr', 'ru', 'zh'] as const

export type LanguageCode = (typeof supportedLanguageCodes)[number]

/** Each in itself, so that everybody finds theirs. */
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

/** The best language for what the user prefers, such as `navigator.languages`; English when nothing fits. */
export function resolveLocale(preferred: readonly string[]): LanguageCode {
  let sameLanguage: LanguageCode | undefined
  let sameCountry: LanguageCode | undefined

  for (const [position, { language, region }] of preferred.flatMap(parseLocale).entries()) {
    const supported = isSupportedLanguage(language) ? language : undefined
    if (supported && (position === 0 || mainCountries[supported] === region)) return supported
    if (sameLanguage) return sameLanguage
    sameLanguage = supported
    sameCountry ??= supportedLanguageCodes.find((code) => mainCountries[code] === region)
  }
  return sameLanguage ?? sameCountry ?? 'en'
}

/** Deprecated codes come back as their current ones; what is no locale at all is left out. */
function parseLocale(tag: string): Intl.Locale[] {
  try {
    return [new Intl.Locale(tag.replaceAll('_', '-'))]
  } catch {
    return []
  }
}
