import type { LanguageCode } from './locale'

/** "Japan" for "JP"; a code that stands for no country is said as it is. */
export function countryName(code: string, language: LanguageCode): string {
  try {
    return new Intl.DisplayNames(language, { type: 'region' }).of(code.toUpperCase()) ?? code
  } catch {
    return code
  }
}

// In Chinese, names are sorted and looked up by their sound: these are the first characters of each letter.
const letters = 'ABCDEFGHJKLMNOPQRSTWXYZ'
const firstCharacters = [...'阿八嚓哒屙发噶哈几喀垃妈拿哦啪七然仨他挖夕丫匝']

/** The letter under which a name stands in a sorted list. */
export function initialOf(name: string, language: LanguageCode): string {
  if (language !== 'zh') return name.normalize('NFD').charAt(0).toLocaleUpperCase(language)
  return letters.charAt(firstCharacters.findLastIndex((first) => first.localeCompare(name, language) <= 0))
}
