import type { LanguageCode } from './locale'

/** Returns "Japan" for "JP". An unknown code is returned unchanged. */
export function countryName(code: string, language: LanguageCode): string {
  try {
    return new Intl.DisplayNames(language, { type: 'region' }).of(code.toUpperCase()) ?? code
  } catch {
    return code
  }
}

// Chinese names are sorted by pronunciation. For each of `letters`, `firstCharacters` contains the first
// character in this order whose pronunciation begins with the letter.
const letters = 'ABCDEFGHJKLMNOPQRSTWXYZ'
const firstCharacters = [...'阿八嚓哒屙发噶哈几喀垃妈拿哦啪七然仨他挖夕丫匝']

/** Returns the letter under which a name appears in a sorted list. */
export function initialOf(name: string, language: LanguageCode): string {
  if (language !== 'zh') return name.normalize('NFD').charAt(0).toLocaleUpperCase(language)
  return letters.charAt(firstCharacters.findLastIndex((first) => first.localeCompare(name, language) <= 0))
}
