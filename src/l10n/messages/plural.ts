import type { LanguageCode } from '../locale'

/** The forms of a word by number. `zero`, `one` and `two` mean exactly 0, 1 and 2 before they mean the rule's class. */
export interface PluralForms {
  zero?: string
  one?: string
  two?: string
  few?: string
  many?: string
  other: string
}

export function pluralFormsOf(language: LanguageCode): (count: number, forms: PluralForms) => string {
  const rules = new Intl.PluralRules(language)
  return (count, forms) => {
    const exact = [forms.zero, forms.one, forms.two][count]
    return exact ?? forms[rules.select(count)] ?? forms.other
  }
}

/** Writes large numbers with the language's own marks between the thousands. */
export function numberFormOf(language: LanguageCode): (count: number) => string {
  return new Intl.NumberFormat(language).format
}
