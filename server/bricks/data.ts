import { createHash } from 'node:crypto'
import { readFileSync, readdirSync } from 'node:fs'

const folder = new URL('./data/', import.meta.url)

export function readData<T>(file: string): T {
  return JSON.parse(readFileSync(new URL(file, folder), 'utf8')) as T
}

export function readAllData<T>(subfolder: string): T[] {
  const files = readdirSync(new URL(subfolder, folder)).filter((file) => file.endsWith('.json'))
  return files.sort().map((file) => readData<T>(`${subfolder}/${file}`))
}

/**
 * Derives a UUID from a name, so that it is the same at every start. Links and saved progress refer to it.
 */
export function stableId(name: string): string {
  const bytes = createHash('sha1').update(`brick-world/${name}`).digest().subarray(0, 16)
  bytes[6] = (bytes[6]! & 0x0f) | 0x50
  bytes[8] = (bytes[8]! & 0x3f) | 0x80
  return bytes.toString('hex').replace(/^(.{8})(.{4})(.{4})(.{4})(.{12})$/, '$1-$2-$3-$4-$5')
}
