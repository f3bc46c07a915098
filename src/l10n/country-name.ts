import type { LanguageCode } from './locale'

/** "Japan" for "JP"; a code that stands for no country is said as it is. */
export function countryName(code: string, language: LanguageCode): string {
  try {
    return new Intl.DisplayNames(language, { type: 'region' }).of(code.toUpperCase()) ?? code
  } catch {
    return code
  }
}
