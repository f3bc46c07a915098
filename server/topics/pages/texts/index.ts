import type { LanguageCode } from '../../../language'
import { de } from './de'
import { en } from './en'
import { es } from './es'
import { fr } from './fr'
import { ru } from './ru'
import type { SiteTexts } from './texts'
import { zh } from './zh'

export type * from './texts'

export const siteTexts: Record<LanguageCode, SiteTexts> = { en, ru, de, zh, es, fr }
