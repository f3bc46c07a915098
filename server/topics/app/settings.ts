import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Settings } from '../../settings'

/**
 * A setting that whoever runs the server may change without a restart: `config/NAME.json` in the data folder.
 * undefined: there is no such file, or it can't be read.
 */
export function readSetting({ dataFolder }: Settings, name: string): unknown {
  const file = join(dataFolder, 'config', `${name}.json`)
  let text: string
  try {
    text = readFileSync(file, 'utf8')
  } catch {
    return undefined
  }
  try {
    return JSON.parse(text)
  } catch (error) {
    console.error(`${file} is no JSON: ${(error as Error).message}`)
    return undefined
  }
}
