import { useSyncExternalStore } from 'react'
import { loadFonts } from '../platform/fonts'
import { englishLanguage, type Language, languages, type Text } from './languages'
import { type LanguageCode, languageNames } from './locale'
import type { Messages } from './messages/messages'

export { countryName, initialOf } from './country-name'
export { languageNames, type LanguageCode, resolveLocale, supportedLanguageCodes } from './locale'
export { catalogueName, partGroups } from './catalogue-names'
export type { Text }

/**
 * Returns a text in the current language. Its key is the English text: `t('Start building')`. Messages with
 * counts or names have keys of their own: `t('bricksCount', { count: 3 })`.
 */
export interface Translate {
  (text: Text): string
  <Name extends keyof Messages>(message: Name, values: Parameters<Messages[Name]>[0]): string
}

let currentCode: LanguageCode = 'en'
let requestedCode: LanguageCode = 'en'
let translate = createTranslate(englishLanguage)
const listeners = new Set<() => void>()

/**
 * Changes the app's language once its texts and fonts have loaded. If the texts can't be loaded, throws and
 * keeps the current language.
 */
export async function switchLanguage(code: LanguageCode): Promise<void> {
  requestedCode = code
  const sampleText = `Abc ${languageNames[code]}`
  const [language] = await Promise.all([languages[code](), loadFonts(sampleText)])
  if (requestedCode !== code || currentCode === code) return
  currentCode = code
  translate = createTranslate(language)
  for (const listener of listeners) listener()
}

export function currentLanguage(): LanguageCode {
  return currentCode
}

/** For texts outside of views. Views use `useText`, which also updates them when the language changes. */
export function getText(): Translate {
  return translate
}

export function useText(): Translate {
  return useSyncExternalStore(onLanguageChange, getText)
}

export function useLanguage(): LanguageCode {
  return useSyncExternalStore(onLanguageChange, currentLanguage)
}

export function onLanguageChange(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

function createTranslate({ texts, messages, withLineBreaks = (text) => text }: Language): Translate {
  function translate(text: Text): string
  function translate<Name extends keyof Messages>(
    message: Name,
    values: Parameters<Messages[Name]>[0],
  ): string
  function translate(key: string, values?: unknown): string {
    // Names of colours may come from other users, and `__proto__` isn't a text.
    if (!values) return withLineBreaks(texts && Object.hasOwn(texts, key) ? texts[key as Text] : key)
    return withLineBreaks((messages[key as keyof Messages] as (values: unknown) => string)(values))
  }
  return translate
}
