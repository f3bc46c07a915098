import type { LanguageCode } from '../locale'

/** The forms of a word by number. `zero`, `one` and `two` mean exactly 0, 1 and 2 before they mean the rule's class. */
interface PluralForms {
  zero?: string
  one?: string
  two?: string
  few?: string
  many?: string
  other: string
}

export function createPluralSelector(language: LanguageCode): (count: number, forms: PluralForms) => string {
  const rules = lazy(() => new Intl.PluralRules(language))
  return (count, forms) => {
    const exact = [forms.zero, forms.one, forms.two][count]
    return exact ?? forms[rules().select(count)] ?? forms.other
  }
}

/** Writes large numbers with the language's own marks between the thousands. */
export function createNumberFormatter(language: LanguageCode): (count: number) => string {
  const formatter = lazy(() => new Intl.NumberFormat(language))
  return (count) => formatter().format(count)
}

/** A browser's first rules of a language cost as much time as drawing the first screen. */
function lazy<Rules>(load: () => Rules): () => Rules {
  let rules: Rules | undefined
  return () => (rules ??= load())
}
