import * as v from 'valibot'

type LocalizedText = Readonly<Record<string, string>>

/** One text for all languages, or texts by language, which may be inside a "localization" object. */
const localizedTextSchema = v.pipe(
  v.unknown(),
  v.transform((value): LocalizedText => {
    if (typeof value === 'string') return { en: value }
    if (!isRecord(value)) return {}
    const texts = isRecord(value['localization']) ? value['localization'] : value
    return Object.fromEntries(Object.entries(texts).map(([key, text]) => [key, String(text ?? '')]))
  }),
)

export const surveyBannerSchema = v.object({
  isActive: v.nullish(v.boolean(), false),
  /** Id of the survey, under which the app stores whether the user has seen it. */
  cacheKey: v.nullish(v.string(), ''),
  title: v.optional(localizedTextSchema, {}),
  buttonText: v.optional(localizedTextSchema, {}),
  timeToComplete: v.optional(localizedTextSchema, {}),
  colorHex: v.nullish(v.string(), ''),
  imageUrl: v.nullish(v.string(), ''),
  surveyUrl: v.nullish(v.string(), ''),
})

export type SurveyBanner = v.InferOutput<typeof surveyBannerSchema>

export function pickLocalizedText(texts: LocalizedText, language: string): string {
  return texts[language] ?? texts['en'] ?? Object.values(texts)[0] ?? ''
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}
