// `npm run bench:photos` measures how much memory the server takes for photos of piles, and how long other
// clients wait while one phone sends a hundred photos or an attacker sends expensive requests. It takes some
// minutes; `-- attacks` measures only the attacks.
import { execFile } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { type IncomingMessage, request as httpRequest } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text as readText } from 'node:stream/consumers'
import { setTimeout as wait } from 'node:timers/promises'
import { promisify } from 'node:util'
import sharp from 'sharp'
import { SaveScanDraft } from '../../src/features/scanner/operations.generated'
import { serverEnvironment } from '../../tools/prepare.js'
import { spawnServer } from './spawn-server'
import { siteTexts } from '../topics/pages/texts'
import { createPngBomb, signIn, type TestClient } from './test-server'

const photoCount = 100
const phoneCount = 8
const sample = new URL('../bricks/samples/02.jpg', import.meta.url)

const folder = mkdtempSync(join(tmpdir(), 'server-photos-'))
const { program, url } = await spawnServer(folder, {
  ...serverEnvironment,
  TEST_SWITCHES: '1',
  BEHIND_PROXY: '1',
})
const image = await sharp(readFileSync(sample)).resize(3000, 4000, { fit: 'cover' }).jpeg().toBuffer()

try {
  await report('at the start')
  const client = await signIn(url)
  console.log(`first photo: ${seconds(await send(client))}`)
  console.log(`photo alone: ${seconds(median(await timesOf(client)))}, a page ${seconds(await openApp())}`)
  await report('after six photos')
  if (process.argv[2] !== 'attacks') await measureCrowd(client)
  await measureAttacks(client)
  await wait(120_000)
  await report('two minutes later')
  console.log(`first photo after the pause: ${seconds(await send(client))}`)
} finally {
  program.kill()
  await new Promise((resolve) => program.once('exit', resolve))
  rmSync(folder, { recursive: true, force: true })
}

async function measureCrowd(client: TestClient): Promise<void> {
  let remaining = photoCount
  const phones = await Promise.all(Array.from({ length: phoneCount }, () => signIn(url)))
  const sendPhotos = async (phone: TestClient) => {
    while (remaining-- > 0) await send(phone)
  }
  await Promise.all(phones.map(sendPhotos))
  await report(`after ${photoCount} photos from ${phoneCount} phones`)

  const busyClient = await signIn(url)
  const busyRequests = Array.from({ length: photoCount }, () => send(busyClient).catch(() => undefined))
  const otherTimes = await timesOf(client)
  console.log(`photo while one phone sends ${photoCount}: ${seconds(median(otherTimes))}`)
  await Promise.all(busyRequests)
  console.log(`photo alone, afterwards: ${seconds(median(await timesOf(client)))}`)
  await report('afterwards')
}

/** Measures how fast the server responds to `client` during attacks that once made it crash or hang. */
async function measureAttacks(client: TestClient): Promise<void> {
  const post = (path: string, body?: BodyInit, headers = {}) => {
    const from = { ...headers, 'x-forwarded-for': '10.0.0.1' }
    return fetch(url + path, { method: 'POST', body, headers: from, redirect: 'manual' })
  }
  const createSubmission = async (photo: Buffer) => {
    const form = new FormData()
    const idea = { title: 'Duck', genre: 'Animals', partCount: '9', notes: '' }
    for (const [name, text] of Object.entries(idea)) form.append(name, text)
    form.append('photo', new Blob([new Uint8Array(photo)]))
    // Encodes the form in advance, because encoding it later would delay the measurements in the same
    // process.
    const encodedForm = new Response(form)
    const headers = { 'content-type': encodedForm.headers.get('content-type')! }
    const body = Buffer.from(await encodedForm.arrayBuffer())
    return async () => {
      const phone = (await (await post('/auth/anonymous')).json()) as { refresh_token: string }
      const cookie = `phone=${phone.refresh_token}`
      // `fetch` copies a large body several times, which would delay the measurements too.
      const request = httpRequest(`${url}/submit`, {
        method: 'POST',
        headers: { ...headers, cookie, 'content-length': body.length, 'x-forwarded-for': '10.0.0.1' },
      })
      const [response] = (await once(request.end(body), 'response')) as [IncomingMessage]
      return (await readText(response)).includes(siteTexts.en.submit.badPhoto)
    }
  }
  const consent = new URLSearchParams({
    client_id: 'stavlin',
    response_type: 'code',
    redirect_uri: `${url}/auth/google/callback`,
    state: '',
    code_challenge: 'c'.repeat(43),
    code_challenge_method: 'S256',
  })
  const signUp = async (i: number) => {
    const person = new URLSearchParams({ email: `${i}@example.org`, password: 'password' })
    const response = await post(`/auth/played/google?${consent}`, person)
    return !!response.headers.get('location')?.includes('code=')
  }

  /**
   * Attacks by name. Each returns whether the server has processed the request, because a rejected one would
   * measure nothing.
   */
  const attacks: Record<string, [times: number, attack: (i: number) => Promise<boolean>]> = {
    'compressed texts': [10, await createSubmission(await createPngBomb())],
    'large forms': [3, await createSubmission(Buffer.alloc(20_000_000, '\r\n--'))],
    passwords: [600, signUp],
  }
  for (const [name, [times, attack]] of Object.entries(attacks)) {
    const medianAlone = median(await timesOf(client))
    const work = Promise.all(Array.from({ length: times }, (_, i) => attack(i)))
    const [wereProcessed, pages, scans, memory] = await Promise.all([
      work,
      measureDuring(work, openApp),
      measureDuring(work, () => send(client)),
      measureDuring(work, async () => sum(await memoryOf())),
    ])
    if (!wereProcessed.every(Boolean)) throw new Error(`The server has not processed all ${name}`)
    console.log(
      `${times} ${name}: a page takes ${seconds(Math.max(...pages))} at most (target: under 0.5 s), ` +
        `a scan ${(median(scans) / medianAlone).toFixed(1)} times as long as alone (under 3), ` +
        `memory ${Math.max(...memory).toFixed(2)} GB (under 2)`,
    )
  }
}

/** Repeats the measurement until the work is done. */
async function measureDuring(work: Promise<unknown>, measure: () => Promise<number>): Promise<number[]> {
  const end = work.then(
    () => true,
    () => true,
  )
  const results = []
  do results.push(await measure())
  while (!(await Promise.race([end, false])))
  return results
}

/** Opens a page, an API route and a picture, and returns the longest response time in milliseconds. */
async function openApp(): Promise<number> {
  let maxMs = 0
  for (const path of ['/', '/push/key', '/pictures/ideas/balloon.webp?width=300']) {
    const start = performance.now()
    await (await fetch(url + path)).arrayBuffer()
    maxMs = Math.max(maxMs, performance.now() - start)
  }
  return maxMs
}

function scanOf(photo: Buffer): FormData {
  const body = new FormData()
  const variables = { image: 'file:photo', width: 327, is_demo: false }
  body.append('operation', JSON.stringify({ query: SaveScanDraft.text, variables }))
  body.append('photo', new Blob([new Uint8Array(photo)]))
  return body
}

/** Sends a photo and returns the response time in milliseconds. */
async function send({ token }: TestClient): Promise<number> {
  const start = performance.now()
  const headers = { authorization: `Bearer ${token}` }
  const response = await fetch(`${url}/graphql`, { method: 'POST', body: scanOf(image), headers })
  const { errors } = (await response.json()) as { errors?: { message: string }[] }
  if (errors) throw new Error(errors[0]!.message)
  return performance.now() - start
}

async function timesOf(phone: TestClient): Promise<number[]> {
  const times = []
  for (let i = 0; i < 5; i++) times.push(await send(phone))
  return times
}

/** Returns the gigabytes that the server and each of its child processes take. */
async function memoryOf(): Promise<number[]> {
  const { stdout } = await promisify(execFile)('ps', ['-e', '-o', 'pid=,ppid=,rss='])
  const processes = stdout
    .trim()
    .split('\n')
    .map((line) => line.trim().split(/\s+/).map(Number) as [pid: number, parent: number, kilobytes: number])
  const serverProcesses = new Set([program.pid!])
  for (const [pid, parent] of processes) if (serverProcesses.has(parent)) serverProcesses.add(pid)
  return processes.filter(([pid]) => serverProcesses.has(pid)).map(([, , kilobytes]) => kilobytes / 1e6)
}

async function report(when: string): Promise<void> {
  const memory = await memoryOf()
  console.log(
    `memory ${when}: ${sum(memory).toFixed(2)} GB (${memory.map((gigabytes) => gigabytes.toFixed(2)).join(' + ')})`,
  )
}

function sum(values: readonly number[]): number {
  return values.reduce((a, b) => a + b, 0)
}

function median(times: number[]): number {
  return times.sort((a, b) => a - b)[times.length >> 1]!
}

function seconds(milliseconds: number): string {
  return `${(milliseconds / 1000).toFixed(1)} s`
}
