import * as v from 'valibot'
import type { Api } from '../../core/api/api'
import { getJsonConfig } from '../../core/api/json-config'

/** A family of brick colours and how it is shown. */
export interface ColorSchemeEntry {
  readonly name: string
  /** For CSS. */
  readonly color: string
}

const channelSchema = v.pipe(v.number(), v.integer(), v.minValue(0), v.maxValue(255))
const entrySchema = v.pipe(
  v.object({
    // Some colours have an opacity too; chips are always opaque.
    rgb_code: v.looseTuple([channelSchema, channelSchema, channelSchema]),
    stavlin_color: v.union([v.string(), v.number()]),
  }),
  v.transform(({ rgb_code: [red, green, blue], stavlin_color }): ColorSchemeEntry => {
    return { name: String(stavlin_color), color: `rgb(${red} ${green} ${blue})` }
  }),
)

export async function fetchColorScheme(api: Api): Promise<readonly ColorSchemeEntry[]> {
  return (await getJsonConfig(api, 'vurorevizi_color_scheme', v.array(entrySchema))) ?? []
}
