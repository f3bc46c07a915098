import { readFileSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import * as v from 'valibot'
import type { Settings } from './settings'
import { documentSchemas } from './topics/app/documents'

const address = v.pipe(v.string(), v.url())
const provider = v.object({
  authorize: address,
  token: address,
  user: address,
  client_id: v.pipe(v.string(), v.nonEmpty()),
  client_secret: v.pipe(v.string(), v.nonEmpty()),
})
const blocked = {
  title: v.optional(v.string()),
  message: v.optional(v.string()),
  image_url: v.optional(v.string()),
}
/** A build number: the minute of its commit, counted since 1970. */
const build = v.pipe(
  v.number(),
  v.check((minute) => minute <= Date.now() / 60_000, 'No build is that new: it counts minutes, not seconds'),
)

/**
 * Settings that the operator can change without a restart, each in `config/NAME.json` of the data folder.
 * Unknown names are errors, because a typo could let everybody in, or nobody.
 */
const schemas = {
  'version-gate': v.variant('block_type', [
    // `before_build` is required: asking the newest version to update would lock everybody out.
    v.strictObject({ block_type: v.literal('UPDATE'), before_build: build, ...blocked }),
    v.strictObject({ block_type: v.literal('DISABLE'), before_build: v.optional(build), ...blocked }),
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
  'sign-in': v.partial(v.strictObject({ google: provider, facebook: provider })),
  community: v.strictObject({ url: v.pipe(address, v.regex(/^https?:/)) }),
  remote: v.record(v.string(), v.string()),
  ...documentSchemas,
}

type Schemas = typeof schemas
export type ConfigName = keyof Schemas

/** The last error logged for each file, so that it isn't logged again. */
const lastFaults = new Map<string, string>()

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

/** Throws if the file is invalid, for settings that must not be ignored then. */
export function readConfigOrThrow<Name extends ConfigName>(
  { dataFolder }: Settings,
  name: Name,
): v.InferOutput<Schemas[Name]> | undefined {
  const file = join(dataFolder, 'config', `${name}.json`)
  const { value, fault } = read(file, schemas[name])
  if (fault && lastFaults.get(file) !== fault)
    console.error(
      `${file}: ${fault}. Until this is mended, ${name === 'sign-in' ? 'nobody can sign in' : 'the file counts for nothing'}.`,
    )
  lastFaults.set(file, fault ?? '')
  if (fault) throw new Error(`${file}: ${fault}`)
  return value as v.InferOutput<Schemas[Name]> | undefined
}

/** Logs all errors at the start, rather than when a setting is first needed. */
export function checkConfig(settings: Settings): void {
  const folder = join(settings.dataFolder, 'config')
  for (const file of filesIn(folder)) {
    const name = file.replace(/\.json$/, '')
    if (file !== name && Object.hasOwn(schemas, name)) readConfig(settings, name as ConfigName)
    else
      console.error(
        `${join(folder, file)} is none of the settings: ${Object.keys(schemas).join('.json, ')}.json`,
      )
  }
}

function read(file: string, shape: v.GenericSchema): { readonly value?: unknown; readonly fault?: string } {
  let text: string
  try {
    text = readFileSync(file, 'utf8')
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException
    return code === 'ENOENT' ? {} : { fault: message }
  }
  let value: unknown
  try {
    // Some editors add a byte order mark, which `JSON.parse` rejects.
    value = JSON.parse(text.replace(/^\uFEFF/, ''))
  } catch (error) {
    return { fault: `This is no JSON: ${(error as Error).message}` }
  }
  const parsed = v.safeParse(shape, value)
  return parsed.success ? { value: parsed.output } : { fault: parsed.issues.map(describe).join(', ') }
}

function describe(issue: v.BaseIssue<unknown>): string {
  const { expected, received, message } = issue
  const place = v.getDotPath(issue)
  if (!place) return message
  if (expected === 'never') return `there is no setting "${place}"`
  if (received === 'undefined') return `"${place}" is missing`
  return expected ? `"${place}" must be ${expected}, not ${received}` : `"${place}": ${message}`
}

function filesIn(folder: string): string[] {
  try {
    // Skips hidden files and backups of editors.
    return readdirSync(folder).filter((name) => !/^\.|~$/.test(name))
  } catch {
    return []
  }
}
