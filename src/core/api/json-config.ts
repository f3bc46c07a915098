import * as v from 'valibot'
import { type Api, ApiError } from './api'
import { GetJsonConfig } from './operations.generated'

/** Loads one of the server's configuration documents, which are JSON; null if it has none of this name. */
export async function getJsonConfig<Schema extends v.GenericSchema>(
  api: Api,
  configName: string,
  schema: Schema,
): Promise<v.InferOutput<Schema> | null> {
  const { json_config: text } = await api.request(GetJsonConfig, { configName })
  if (!text) return null
  const config = v.safeParse(v.pipe(v.string(), v.parseJson(), schema), text)
  if (!config.success) throw new ApiError(`The settings "${configName}" can't be read`, 'refused')
  return config.output
}
