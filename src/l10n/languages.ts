import type { LanguageCode } from './locale'
import { messages as english } from './messages/en'
import type { Messages } from './messages/messages'

/** The English texts themselves. */
export type Text = keyof typeof import('./texts/de.json')

export interface Language {
  /** English has none: there the key is the text. */
  readonly texts?: Readonly<Record<Text, string>>
  readonly messages: Messages
}

export const inEnglish: Language = { messages: english }

/** Only the chosen language is ever loaded. */
export const languages: Record<LanguageCode, () => Promise<Language>> = {
  en: async () => inEnglish,
  de: () => join(import('./texts/de.json'), import('./messages/de')),
  es: () => join(import('./texts/es.json'), import('./messages/es')),
  fr: () => join(import('./texts/fr.json'), import('./messages/fr')),
  ru: () => join(import('./texts/ru.json'), import('./messages/ru')),
  zh: () => join(import('./texts/zh.json'), import('./messages/zh')),
}

async function join(
  texts: Promise<{ default: Record<Text, string> }>,
  messages: Promise<{ messages: Messages }>,
): Promise<Language> {
  return { texts: (await texts).default, messages: (await messages).messages }
}
