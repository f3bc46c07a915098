// `npm run bench:photos` measures what photos of piles cost a server of its own: its memory, and how long others wait
// while one phone sends a hundred. It takes some minutes.
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import sharp from 'sharp'
import { SaveScanDraft } from '../../src/features/scanner/operations.generated'
import { serverEnvironment } from '../../tools/prepare.js'
import { startProgram } from './program'
import { signIn, type Client } from './test-server'

const photos = 100
const atOnce = 8
const sample = new URL('../bricks/samples/02.jpg', import.meta.url)

const folder = mkdtempSync(join(tmpdir(), 'server-photos-'))
const { program, url } = await startProgram(folder, { ...serverEnvironment, TEST_SWITCHES: '1' })
const image = await sharp(readFileSync(sample)).resize(3000, 4000, { fit: 'cover' }).jpeg().toBuffer()

try {
  report('at the start')
  const one = await signIn(url)
  console.log(`first photo: ${seconds(await send(one))}`)
  const alone = await timesOf(one)
  console.log(`photo alone: ${seconds(median(alone))}, a bare request meanwhile ${await bare()}`)
  report('after six photos')

  let left = photos
  const phones = await Promise.all(Array.from({ length: atOnce }, () => signIn(url)))
  const use = async (phone: Client) => {
    while (left-- > 0) await send(phone)
  }
  await Promise.all(phones.map(use))
  report(`after ${photos} photos, ${atOnce} at once`)

  const flooder = await signIn(url)
  const flood = Array.from({ length: photos }, () => send(flooder).catch(() => undefined))
  const beside = await timesOf(one)
  console.log(`photo beside ${photos} from one phone: ${seconds(median(beside))}`)
  await Promise.all(flood)
  console.log(`photo alone, afterwards: ${seconds(median(await timesOf(one)))}`)
  report('after the flood')
  await wait(120_000)
  report('two minutes later')
  console.log(`first photo after the pause: ${seconds(await send(one))}`)
} finally {
  program.kill()
  await new Promise((resolve) => program.once('exit', resolve))
  rmSync(folder, { recursive: true, force: true })
}

/** On a busy machine everything takes longer: this tells how much. */
async function bare(): Promise<string> {
  const start = performance.now()
  await (await fetch(`${url}/push/key`)).text()
  return `${Math.round(performance.now() - start)} ms`
}

/** Gives how long it took, in milliseconds. */
async function send({ token }: Client): Promise<number> {
  const body = new FormData()
  const variables = { image: 'file:photo', width: 327, is_demo: false }
  body.append('operation', JSON.stringify({ query: SaveScanDraft.text, variables }))
  body.append('photo', new Blob([new Uint8Array(image)]))
  const start = performance.now()
  const headers = { authorization: `Bearer ${token}` }
  const answer = await fetch(`${url}/graphql`, { method: 'POST', body, headers })
  const { errors } = (await answer.json()) as { errors?: { message: string }[] }
  if (errors) throw new Error(errors[0]!.message)
  return performance.now() - start
}

async function timesOf(phone: Client): Promise<number[]> {
  const times = []
  for (let i = 0; i < 5; i++) times.push(await send(phone))
  return times
}

/** Of the server and of what it has started. */
function report(when: string): void {
  const processes = execFileSync('ps', ['-e', '-o', 'pid=,ppid=,rss='], { encoding: 'utf8' })
    .trim()
    .split('\n')
    .map((line) => line.trim().split(/\s+/).map(Number) as [pid: number, parent: number, kilobytes: number])
  const ours = new Set([program.pid!])
  for (const [pid, parent] of processes) if (ours.has(parent)) ours.add(pid)
  const taken = processes.filter(([pid]) => ours.has(pid)).map(([, , kilobytes]) => kilobytes / 1e6)
  const all = taken.reduce((a, b) => a + b)
  console.log(`memory ${when}: ${all.toFixed(2)} GB (${taken.map((one) => one.toFixed(2)).join(' + ')})`)
}

function median(times: number[]): number {
  return times.sort((a, b) => a - b)[times.length >> 1]!
}

function seconds(milliseconds: number): string {
  return `${(milliseconds / 1000).toFixed(1)} s`
}
