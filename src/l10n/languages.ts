import type { LanguageCode } from './locale'
import { messages as english } from './messages/en'
import type { Messages } from './messages/messages'

/** The English texts themselves. */
export type Text = keyof typeof import('./texts/de.json')

export interface Language {
  /** English has none: there the key is the text. */
  readonly texts?: Readonly<Record<Text, string>>
  readonly messages: Messages
  /** Marks where a line may end, in a language without blanks. */
  readonly withLineBreaks?: (text: string) => string
}

export const englishLanguage: Language = { messages: english }

/** Only the chosen language is ever loaded. */
export const languages: Record<LanguageCode, () => Promise<Language>> = {
  en: async () => englishLanguage,
  de: () => import('./messages/de'),
  es: () => import('./messages/es'),
  fr: () => import('./messages/fr'),
  ru: () => import('./messages/ru'),
  zh: () => import('./messages/zh'),
}
