import type { LanguageCode } from './locale'
import { messages as english } from './messages/en'
import type { Messages } from './messages/messages'

/** An English text, which is also the key of its translations. */
export type Text = keyof typeof import('./texts/de.json')

export interface Language {
  /** Undefined for English, where the keys are the texts. */
  readonly texts?: Readonly<Record<Text, string>>
  readonly messages: Messages
  /** Marks where a line may break, for languages without spaces between words. */
  readonly withLineBreaks?: (text: string) => string
}

export const englishLanguage: Language = { messages: english }

/** Loads a language on demand, so that only the chosen one is downloaded. */
export const languages: Record<LanguageCode, () => Promise<Language>> = {
  en: async () => englishLanguage,
  de: () => import('./messages/de'),
  es: () => import('./messages/es'),
  fr: () => import('./messages/fr'),
  ru: () => import('./messages/ru'),
  zh: () => import('./messages/zh'),
}
