import * as v from 'valibot'
import type { Api } from '../../core/api/api'
import { getJsonConfig } from '../../core/api/json-config'

/** Group of similar brick colours, such as "Reds". */
export interface ColorSchemeEntry {
  readonly name: string
  /** CSS colour of the group's filter chip. */
  readonly color: string
}

const channelSchema = v.pipe(v.number(), v.integer(), v.minValue(0), v.maxValue(255))
const entrySchema = v.pipe(
  v.object({
    // The server may send an opacity as a fourth value. Chips are always opaque.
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
