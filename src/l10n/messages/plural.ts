import type { LanguageCode } from '../locale'

/** Forms of a word, by the plural categories that our languages have. */
interface PluralForms {
  one?: string
  few?: string
  many?: string
  other: string
}

export function createPluralSelector(language: LanguageCode): (count: number, forms: PluralForms) => string {
  const rules = lazy(() => new Intl.PluralRules(language))
  return (count, forms) => forms[rules().select(count) as keyof PluralForms] ?? forms.other
}

/** Formats numbers with the language's thousands separators. */
export function createNumberFormatter(language: LanguageCode): (count: number) => string {
  const formatter = lazy(() => new Intl.NumberFormat(language))
  return (count) => formatter().format(count)
}

/**
 * Creates an `Intl` object only when it is needed: the first one of a language takes as long as rendering the
 * first screen.
 */
function lazy<Value>(create: () => Value): () => Value {
  let value: Value | undefined
  return () => (value ??= create())
}
