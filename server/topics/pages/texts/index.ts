import { de } from './de'
import { en } from './en'
import { es } from './es'
import { fr } from './fr'
import { ru } from './ru'
import type { SiteTexts } from './texts'
import { zh } from './zh'

export type * from './texts'

export const languages = { en, ru, de, zh, es, fr } satisfies Record<string, SiteTexts>
export type Language = keyof typeof languages

/** The one asked for in the address, else the first of the browser's that exists, else English. */
export function languageOf(request: Request): Language {
  const asked = new URL(request.url).searchParams.get('lang') ?? ''
  const accepted = (request.headers.get('accept-language') ?? '')
    .split(',')
    .map((entry) => {
      const [tag = '', quality] = entry.split(';q=')
      return { tag: tag.trim(), quality: Number(quality ?? 1) }
    })
    .sort((a, b) => b.quality - a.quality)
    .map(({ tag }) => tag)
  return [asked, ...accepted].map((tag) => tag.toLowerCase().split(/[-_]/)[0]!).find(isLanguage) ?? 'en'
}

function isLanguage(tag: string): tag is Language {
  return Object.hasOwn(languages, tag)
}
