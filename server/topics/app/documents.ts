import * as v from 'valibot'
import { colourFamilies, world, type ColourFamily, type Part } from '../../bricks/world'
import { supportedLanguageCodes, translate, type LanguageCode } from '../../language'
import { siteTexts } from '../pages/texts'

const range = v.partial(v.strictObject({ min: v.number(), max: v.number() }))
const partNumbers = v.array(v.string())
const localisedText = v.union([v.string(), v.record(v.string(), v.unknown())])

/** A photo outside of these limits counts as a bad scan. */
const scanLimits = {
  single_scan_overlap: { min: 0, max: 70 },
  single_scan_angle: { min: -20, max: 20 },
  single_scan_parts_count: { min: 10, max: 5000 },
  multi_scan_overlap: { min: 0, max: 40 },
  multi_scan_angle: { min: -20, max: 20 },
  multi_scan_parts_count: { min: 20, max: 250 },
}

/** Formats of the files with which the operator can replace the `documents` below. */
export const documentSchemas = {
  bad_scan_config: v.partial(v.strictObject(v.entriesFromList(Object.keys(scanLimits), range))),
  vurorevizi_color_scheme: v.array(
    v.strictObject({
      rgb_code: v.looseTuple([v.number(), v.number(), v.number()]),
      stavlin_color: v.picklist(colourFamilies),
    }),
  ),
  pom_parts_categories_preview: v.record(
    v.string(),
    v.strictObject({ parts: partNumbers, categories: v.record(v.string(), partNumbers) }),
  ),
  puzzle_hints_config: v.strictObject({
    hints: v.array(
      v.strictObject({
        hintType: v.picklist(['TITLE', 'SILHOUETTE', 'BITS']),
        timeInterval: v.number(),
        maxItems: v.number(),
      }),
    ),
  }),
  pom_survey_banner: v.partial(
    v.strictObject({
      isActive: v.boolean(),
      cacheKey: v.string(),
      title: localisedText,
      buttonText: localisedText,
      timeToComplete: localisedText,
      colorHex: v.string(),
      imageUrl: v.string(),
      surveyUrl: v.string(),
    }),
  ),
}

type DocumentName = keyof typeof documentSchemas

export function isDocument(name: string): name is DocumentName {
  return Object.hasOwn(documentSchemas, name)
}

/** JSON documents that the app requests by name. The operator can replace them with `config/NAME.json`. */
export const documents: Record<DocumentName, (origin: string) => unknown> = {
  bad_scan_config: () => scanLimits,
  vurorevizi_color_scheme: () =>
    colourFamilies.map((family) => ({ rgb_code: chipColours[family], stavlin_color: family })),
  pom_parts_categories_preview: createPartPreviews,
  puzzle_hints_config: () => ({
    hints: [
      { hintType: 'TITLE', timeInterval: 0, maxItems: 0 },
      { hintType: 'SILHOUETTE', timeInterval: 30, maxItems: 0 },
      { hintType: 'BITS', timeInterval: 30, maxItems: 2 },
    ],
  }),
  pom_survey_banner: createSurveyBanner,
}

/** Colours of the chips for colour families, as red, green and blue. */
const chipColours: Record<ColourFamily, [number, number, number]> = {
  Reds: [196, 23, 12],
  Oranges: [232, 98, 10],
  Yellows: [240, 160, 0],
  Blues: [10, 87, 184],
  Greens: [31, 126, 60],
  Turquoises: [0, 143, 155],
  Browns: [132, 84, 48],
  Purples: [98, 62, 150],
  Pinks: [214, 96, 160],
  Blacks: [27, 29, 32],
  Grays: [126, 131, 135],
  Whites: [244, 244, 242],
}

const maxPreviewParts = 4

/** Returns the numbers of the parts whose pictures represent each group and each category. */
function createPartPreviews() {
  return Object.fromEntries(
    groupBy([...world().parts.values()], groupOf).map(([group, parts]) => {
      const categories = groupBy(parts, categoryOf).map(([name, parts]) => [name, pickVariedParts(parts)])
      return [group, { parts: pickVariedParts(parts), categories: Object.fromEntries(categories) }]
    }),
  )
}

const groupOf = ({ group }: Part) => group
const categoryOf = ({ category }: Part) => category
/** Parts of the same kind have names with the same first word, such as "Axle 3" and "Axle 4". */
const kindOf = ({ name }: Part) => name.split(' ')[0]!

/** Returns the numbers of four parts, if possible of different categories and kinds. */
function pickVariedParts(parts: readonly Part[]): string[] {
  const firstOfEach = [...groupBy(parts, categoryOf), ...groupBy(parts, kindOf)].map(([, [first]]) => first!)
  const picked = [...new Set([...firstOfEach, ...parts])].slice(0, maxPreviewParts)
  return parts.filter((part) => picked.includes(part)).map(({ number }) => number)
}

function groupBy(parts: readonly Part[], keyOf: (part: Part) => string): [string, Part[]][] {
  const keys = [...new Set(parts.map(keyOf))]
  return keys.map((key) => [key, parts.filter((part) => keyOf(part) === key)])
}

function inAllLanguages(write: (language: LanguageCode) => string): Record<string, string> {
  return Object.fromEntries(supportedLanguageCodes.map((language) => [language, write(language)]))
}

function createSurveyBanner(origin: string) {
  return {
    isActive: true,
    cacheKey: 'first-impression',
    title: inAllLanguages((language) => siteTexts[language].survey.title),
    buttonText: inAllLanguages((language) => siteTexts[language].survey.start),
    timeToComplete: inAllLanguages((language) => translate('~1 minute', language)),
    colorHex: '#1975D6',
    imageUrl: `${origin}/pictures/pages/survey.webp`,
    surveyUrl: `${origin}/survey`,
  }
}
