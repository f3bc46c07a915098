import { readFileSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import * as v from 'valibot'
import type { Settings } from './settings'
import { documentShapes } from './topics/app/documents'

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
/** Builds are known by the minute of their commit. */
const build = v.pipe(
  v.number(),
  v.check((minute) => minute <= Date.now() / 60_000, 'No build is that new: it counts minutes, not seconds'),
)

/**
 * What whoever runs the server may change without a restart, each in `config/NAME.json` of the data folder. A name that
 * nobody knows is a fault: a slip of the pen must not let everybody in, or nobody.
 */
const shapes = {
  'version-gate': v.variant('block_type', [
    // One that held for the newest version too would never let anybody in again.
    v.strictObject({ block_type: v.literal('UPDATE'), before_build: build, ...blocked }),
    v.strictObject({ block_type: v.literal('DISABLE'), before_build: v.optional(build), ...blocked }),
  ]),
  limits: v.partial(
    v.strictObject({
      accounts: v.number(),
      photos: v.number(),
      posts: v.number(),
      freeMegabytes: v.number(),
    }),
  ),
  'sign-in': v.partial(v.strictObject({ google: provider, facebook: provider })),
  community: v.strictObject({ url: v.pipe(address, v.regex(/^https?:/)) }),
  remote: v.record(v.string(), v.string()),
  ...documentShapes,
}

type Shapes = typeof shapes
export type ConfigName = keyof Shapes

/** What was said last about a file. */
const told = new Map<string, string>()

/** undefined: there is no such file, or something is wrong with it; the output says what. */
export function readConfig<Name extends ConfigName>(
  settings: Settings,
  name: Name,
): v.InferOutput<Shapes[Name]> | undefined {
  try {
    return readSoundConfig(settings, name)
  } catch {
    return undefined
  }
}

/** For what must not go on as if there were no such file: throws when something is wrong with it. */
export function readSoundConfig<Name extends ConfigName>(
  { dataFolder }: Settings,
  name: Name,
): v.InferOutput<Shapes[Name]> | undefined {
  const file = join(dataFolder, 'config', `${name}.json`)
  const { value, fault } = read(file, shapes[name])
  if (fault && told.get(file) !== fault)
    console.error(
      `${file}: ${fault}. Until this is mended, ${name === 'sign-in' ? 'nobody can sign in' : 'the file counts for nothing'}.`,
    )
  told.set(file, fault ?? '')
  if (fault) throw new Error(`${file}: ${fault}`)
  return value as v.InferOutput<Shapes[Name]> | undefined
}

/** Says at the start what else would be found only when it is needed. */
export function checkConfig(settings: Settings): void {
  const folder = join(settings.dataFolder, 'config')
  for (const file of filesIn(folder)) {
    const name = file.replace(/\.json$/, '')
    if (file !== name && Object.hasOwn(shapes, name)) readConfig(settings, name as ConfigName)
    else
      console.error(
        `${join(folder, file)} is none of the settings: ${Object.keys(shapes).join('.json, ')}.json`,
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
    // Some editors begin a file with a mark that JSON doesn't know.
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
    // Without what editors and file managers leave there.
    return readdirSync(folder).filter((name) => !/^\.|~$/.test(name))
  } catch {
    return []
  }
}
