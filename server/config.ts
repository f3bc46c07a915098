import { readFileSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import * as v from 'valibot'
import type { Settings } from './settings'
import { documentSchemas } from './topics/app/documents'

const urlSchema = v.pipe(v.string(), v.url())
const providerSchema = v.object({
  authorize: urlSchema,
  token: urlSchema,
  user: urlSchema,
  client_id: v.pipe(v.string(), v.nonEmpty()),
  client_secret: v.pipe(v.string(), v.nonEmpty()),
})
const blockMessageFields = {
  title: v.optional(v.string()),
  message: v.optional(v.string()),
  image_url: v.optional(v.string()),
}
/** Number of a build: the minute of its commit, counted since 1970. */
const buildNumberSchema = v.pipe(
  v.number(),
  v.check(
    (minute) => minute <= Date.now() / 60_000,
    'This build number is in the future: it counts minutes, not seconds',
  ),
)

/**
 * Schemas of the files `config/NAME.json` in the data folder, which the operator can change without a
 * restart. Unknown settings are errors: ignoring a misspelt `before_build`, for example, would block every
 * version of the app.
 */
const schemas = {
  'version-gate': v.variant('block_type', [
    // `before_build` is required: without it even the newest version of the app would ask for an update.
    v.strictObject({
      block_type: v.literal('UPDATE'),
      before_build: buildNumberSchema,
      ...blockMessageFields,
    }),
    v.strictObject({
      block_type: v.literal('DISABLE'),
      before_build: v.optional(buildNumberSchema),
      ...blockMessageFields,
    }),
  ]),
  limits: v.partial(
    v.strictObject({
      accounts: v.number(),
      photos: v.number(),
      posts: v.number(),
      photoMegabytes: v.number(),
      freeMegabytes: v.number(),
    }),
  ),
  'sign-in': v.partial(v.strictObject({ google: providerSchema, facebook: providerSchema })),
  community: v.strictObject({ url: v.pipe(urlSchema, v.regex(/^https?:/)) }),
  remote: v.record(v.string(), v.string()),
  ...documentSchemas,
}

type Schemas = typeof schemas
export type ConfigName = keyof Schemas

/** Last logged error by file, so that the same error isn't logged again. */
const lastErrors = new Map<string, string>()

/** Returns undefined if the file is missing or invalid. Errors are logged. */
export function readConfig<Name extends ConfigName>(
  settings: Settings,
  name: Name,
): v.InferOutput<Schemas[Name]> | undefined {
  try {
    return readConfigOrThrow(settings, name)
  } catch {
    return undefined
  }
}

/**
 * Like `readConfig`, but throws if the file is invalid. The settings for signing in need this: without them
 * the server uses its local provider, where users would get other accounts.
 */
export function readConfigOrThrow<Name extends ConfigName>(
  { dataFolder }: Settings,
  name: Name,
): v.InferOutput<Schemas[Name]> | undefined {
  const file = join(dataFolder, 'config', `${name}.json`)
  const { value, error } = parseFile(file, schemas[name])
  if (error && lastErrors.get(file) !== error)
    console.error(
      `${file}: ${error}. Until this is fixed, ${name === 'sign-in' ? 'nobody can sign in' : 'the file is ignored'}.`,
    )
  lastErrors.set(file, error ?? '')
  if (error) throw new Error(`${file}: ${error}`)
  return value as v.InferOutput<Schemas[Name]> | undefined
}

/** Checks all files at the start, so that the operator learns of a mistake before the setting is needed. */
export function checkConfig(settings: Settings): void {
  const folder = join(settings.dataFolder, 'config')
  for (const file of filesIn(folder)) {
    const name = file.replace(/\.json$/, '')
    if (file !== name && Object.hasOwn(schemas, name)) readConfig(settings, name as ConfigName)
    else
      console.error(
        `${join(folder, file)} is not a known setting. Known are ${Object.keys(schemas).join('.json, ')}.json`,
      )
  }
}

function parseFile(
  file: string,
  schema: v.GenericSchema,
): { readonly value?: unknown; readonly error?: string } {
  let text: string
  try {
    text = readFileSync(file, 'utf8')
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException
    return code === 'ENOENT' ? {} : { error: message }
  }
  let value: unknown
  try {
    // Some editors add a byte order mark, which `JSON.parse` rejects.
    value = JSON.parse(text.replace(/^\uFEFF/, ''))
  } catch (error) {
    return { error: `Invalid JSON: ${(error as Error).message}` }
  }
  const parsed = v.safeParse(schema, value)
  return parsed.success ? { value: parsed.output } : { error: parsed.issues.map(describe).join(', ') }
}

function describe(issue: v.BaseIssue<unknown>): string {
  const { expected, received, message } = issue
  const path = v.getDotPath(issue)
  if (!path) return message
  if (expected === 'never') return `there is no setting "${path}"`
  if (received === 'undefined') return `"${path}" is missing`
  return expected ? `"${path}" must be ${expected}, not ${received}` : `"${path}": ${message}`
}

function filesIn(folder: string): string[] {
  try {
    // Skips hidden files and backups of editors.
    return readdirSync(folder).filter((name) => !/^\.|~$/.test(name))
  } catch {
    return []
  }
}
