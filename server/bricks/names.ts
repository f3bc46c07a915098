import type { LanguageCode } from '../language'
import de from './data/names/de.json'
import es from './data/names/es.json'
import fr from './data/names/fr.json'
import ru from './data/names/ru.json'
import zh from './data/names/zh.json'
import type { Idea } from './ideas'

/**
 * Translated names of the ideas, by slug, and translations of what an idea shows, such as "Apple". Only the
 * search uses the latter, so they may contain synonyms, such as "Apfel Obst".
 */
type NameTranslations = typeof de

const translations: Record<Exclude<LanguageCode, 'en'>, NameTranslations> = { de, es, fr, ru, zh }

/** Further English words for the kind of an idea. The translations already contain synonyms. */
const englishSynonyms: Partial<Record<keyof NameTranslations['kinds'], string>> = {
  Airliner: 'airplane plane',
  Biplane: 'airplane plane',
  'Christmas stocking': 'Santa',
  Digger: 'excavator',
  Excavator: 'digger',
  'Father Christmas': 'Santa Claus',
  'Fir tree': 'Christmas',
  'Fire engine': 'truck firetruck',
  'Flying saucer': 'UFO spaceship',
  Ghost: 'Halloween',
  Glider: 'plane',
  Goal: 'football soccer',
  Hen: 'chicken',
  'Ice lolly': 'popsicle',
  Ladybird: 'ladybug',
  Lorry: 'truck',
  'Moon base': 'space',
  'Moon lander': 'spaceship',
  Plane: 'airplane aeroplane',
  Postbox: 'mailbox',
  'Pumpkin lantern': 'Halloween',
  Rabbit: 'bunny',
  Racer: 'race car',
  Rocket: 'spaceship',
  Seaplane: 'airplane plane',
  Sledge: 'sled',
  Telephone: 'phone',
  Truck: 'lorry',
  UFO: 'spaceship alien',
  "Witch's hat": 'Halloween',
}

/** Returns the translated name. Ideas from users only have their original title. */
export function ideaName({ slug, title }: Idea, language: LanguageCode): string {
  return (language !== 'en' && translations[language].ideas[slug as keyof NameTranslations['ideas']]) || title
}

/** Returns translations of the kind of the idea or, in English, its synonyms. */
export function ideaKind({ kind }: Idea, language: LanguageCode): string {
  const key = kind as keyof NameTranslations['kinds']
  return (language === 'en' ? englishSynonyms : translations[language].kinds)[key] ?? kind
}
