import type { LanguageCode } from '../locale'

/**
 * Forms of a word by the language's plural categories. `zero`, `one` and `two` also apply to exactly 0, 1 and
 * 2: French, for example, has no category for 0.
 */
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
