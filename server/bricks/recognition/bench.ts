// Measures how well the recogniser works on photos with known bricks: `npm run bench:recognition`. To measure
// other photos, add `-- PHOTO…`. With `-- --once`, each photo is recognised once instead of three times, and the
// results are also printed for each part.
import { mkdtempSync, readFileSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import sharp from 'sharp'
import { Pictures } from '../../media/pictures'
import { readCatalogue } from '../catalogue'
import { intersectionOverUnion } from './detect'
import { createRecogniser, type Box, type FoundBrick } from './index'

interface Brick {
  readonly part: string
  readonly colour: string
  readonly box: Box
  readonly visible: number
}

const metrics = {
  found: { title: 'found', target: 98 },
  family: { title: 'colour family', target: 90 },
  colour: { title: 'exact colour', target: undefined },
  first: { title: 'part (top 1)', target: 85 },
  five: { title: 'part (top 5)', target: 97 },
} as const
type Metric = keyof typeof metrics
type Counts = Record<Metric | 'bricks' | 'false' | 'detected', number>

const zeroCounts = (): Counts => ({
  bricks: 0,
  found: 0,
  family: 0,
  colour: 0,
  first: 0,
  five: 0,
  false: 0,
  detected: 0,
})
const photosIn = (name: string) => {
  const path = fileURLToPath(new URL(name, import.meta.url))
  return readdirSync(path)
    .filter((file) => /^\d+\.jpg$/.test(file)) // skips demo.jpg, whose bricks are easy to recognise
    .sort()
    .map((file) => path + file)
}
const families = new Map(readCatalogue().colours.map(({ name, family }) => [name, family]))
/** For each part, the first suggestions for its bricks; undefined for bricks that weren't found. */
const suggestionsByPart = new Map<string, (string | undefined)[]>()
/** Confidence and correctness of the first suggestion for each brick. */
const firstSuggestions: { readonly score: number; readonly isCorrect: boolean }[] = []
const percent = (count: number, total: number) => `${((100 * count) / Math.max(1, total)).toFixed(1)} %`

/** Reads the true bricks from the JSON file next to the photo. */
function readTruth(photo: string): { bricks: Brick[]; hidden: Brick[] } {
  const { pieces } = JSON.parse(readFileSync(photo.replace(/\.\w+$/, '.json'), 'utf8')) as {
    pieces: Brick[]
  }
  const isHalfVisible = (brick: Brick) => brick.visible >= 0.5
  return { bricks: pieces.filter(isHalfVisible), hidden: pieces.filter((brick) => !isHalfVisible(brick)) }
}

/**
 * Matches each true brick with the detection that overlaps it most, and counts how many of these detections
 * have the right part and colour. Detecting a mostly hidden brick counts neither as found nor as false.
 */
function compare(photo: string, detected: readonly FoundBrick[]): Counts {
  const { bricks, hidden } = readTruth(photo)
  const pairs = [...bricks, ...hidden]
    .flatMap((brick) =>
      detected.map((detection) => ({
        brick,
        detection,
        overlap: intersectionOverUnion(brick.box, detection.box),
      })),
    )
    .filter(({ overlap }) => overlap >= 0.5)
    .sort((a, b) => b.overlap - a.overlap)
  const matches = new Map<Brick, FoundBrick>()
  const matched = new Set<FoundBrick>()
  for (const { brick, detection } of pairs) {
    if (matches.has(brick) || matched.has(detection)) continue
    matches.set(brick, detection)
    matched.add(detection)
  }
  const counts = zeroCounts()
  counts.bricks = bricks.length
  counts.detected = detected.length
  counts.false = detected.length - matched.size
  for (const detection of detected)
    if (!matched.has(detection)) firstSuggestions.push({ score: detection.score, isCorrect: false })
  for (const brick of bricks) {
    const detection = matches.get(brick)
    suggestionsByPart.set(brick.part, [...(suggestionsByPart.get(brick.part) ?? []), detection?.part])
    if (!detection) continue
    counts.found++
    if (detection.family === families.get(brick.colour)) counts.family++
    if (detection.colour === brick.colour) counts.colour++
    firstSuggestions.push({ score: detection.score, isCorrect: detection.part === brick.part })
    if (detection.part === brick.part) counts.first++
    if (detection.suggestions.some(({ part }) => part === brick.part)) counts.five++
  }
  return counts
}

const printRow = (name: string, cells: readonly string[]) =>
  console.log(name.padEnd(24) + cells.map((cell) => cell.padStart(14)).join(''))
const printCounts = (name: string, counts: Counts) =>
  printRow(name, [
    String(counts.bricks),
    ...(Object.keys(metrics) as Metric[]).map((metric) => percent(counts[metric], counts.bricks)),
    percent(counts.false, counts.detected),
  ])

/** Prints the most frequent mistakes, or those of each part. */
function printMistakes(): void {
  const mistakesByPart = [...suggestionsByPart].map(([part, suggestions]) => {
    const wrong = suggestions.filter((suggestion) => suggestion !== part)
    const counts = [...new Set(wrong)].map(
      (suggestion) => [suggestion, wrong.filter((each) => each === suggestion).length] as const,
    )
    return { part, suggestions, wrong, counts: counts.sort((a, b) => b[1] - a[1]) }
  })
  suggestionsByPart.clear()
  if (isOnce)
    for (const { part, suggestions, wrong, counts } of mistakesByPart.sort(
      (a, b) => b.suggestions.length - a.suggestions.length,
    ))
      console.log(
        part.padEnd(12) +
          String(suggestions.length).padStart(5) +
          percent(suggestions.length - wrong.length, suggestions.length).padStart(10) +
          counts.map(([suggestion, times]) => `  ${suggestion ?? 'not found'} (${times})`).join(''),
      )
  else {
    const frequent = mistakesByPart
      .flatMap(({ part, counts }) => counts.map(([suggestion, times]) => ({ part, suggestion, times })))
      .filter(({ suggestion }) => suggestion)
      .sort((a, b) => b.times - a.times)
      .slice(0, 8)
    const texts = frequent.map(({ part, suggestion, times }) => `${suggestion} instead of ${part} (${times})`)
    console.log(`most frequent mistakes: ${texts.join(', ')}`)
  }
}

/**
 * For each range of confidence, prints the share of correct suggestions. This share should lie within the
 * range.
 */
function printAccuracyByConfidence(): void {
  const bounds = [0, 0.3, 0.5, 0.7, 0.9, 1.01]
  const groups = bounds.slice(1).map((end, i) => ({
    title: `${100 * bounds[i]!} to ${Math.min(100, 100 * end)} %`,
    suggestions: firstSuggestions.filter(({ score }) => score >= bounds[i]! && score < end),
  }))
  printRow(
    'confidence',
    groups.map(({ title }) => title),
  )
  printRow(
    'bricks',
    groups.map(({ suggestions }) => String(suggestions.length)),
  )
  printRow(
    'correct',
    groups.map(({ suggestions }) =>
      percent(suggestions.filter(({ isCorrect }) => isCorrect).length, suggestions.length),
    ),
  )
  firstSuggestions.length = 0
}

/**
 * Changes that simulate a second photo of the same bricks: factor of the camera's distance, and rotation in
 * degrees.
 */
const retakes = { 'from higher up': [1.11, 0], 'slightly rotated': [1, 5] } as const

/** Counts the bricks that get the same first suggestion in a simulated second photo. */
async function countSameParts(
  photo: Buffer,
  detected: readonly FoundBrick[],
  [distanceFactor, degrees]: readonly [number, number],
) {
  const { width, height } = await sharp(photo).metadata()
  const { dominant: background } = await sharp(photo).stats()
  const [marginX, marginY] = [(width * (distanceFactor - 1)) / 2, (height * (distanceFactor - 1)) / 2].map(
    Math.round,
  ) as [number, number]
  const wider = await sharp(photo)
    .extend({ left: marginX, right: marginX, top: marginY, bottom: marginY, background })
    .toBuffer()
  const retake = await sharp(wider)
    .rotate(degrees, { background })
    .jpeg()
    .toBuffer({ resolveWithObject: true })
  const [cos, sin] = [Math.cos((degrees * Math.PI) / 180), Math.sin((degrees * Math.PI) / 180)]
  const offsetFromCentre = (
    { left, right, top, bottom }: Box,
    { width, height }: { width: number; height: number },
  ) => [((left + right - 1) / 2) * width, ((top + bottom - 1) / 2) * height] as const
  const foundAgain = await recognise(retake.data)
  return detected.filter((brick) => {
    const [x, y] = offsetFromCentre(brick.box, { width, height })
    const nearest = foundAgain
      .map((other) => {
        const [u, v] = offsetFromCentre(other.box, retake.info)
        return { other, distance: Math.hypot(u - (cos * x - sin * y), v - (sin * x + cos * y)) }
      })
      .sort((a, b) => a.distance - b.distance)[0]
    const size = Math.min(
      (brick.box.right - brick.box.left) * width,
      (brick.box.bottom - brick.box.top) * height,
    )
    return nearest && nearest.distance < size / 3 && nearest.other.part === brick.part
  }).length
}

async function measure(heading: string, photos: readonly string[]): Promise<void> {
  const totals = zeroCounts()
  printRow(heading, ['bricks', ...Object.values(metrics).map((metric) => metric.title), 'false finds'])
  const samePartCounts = Object.keys(retakes).map(() => 0)
  for (const photo of photos) {
    const content = readFileSync(photo)
    const detected = await recognise(content)
    if (!isOnce)
      for (const [i, retake] of Object.values(retakes).entries())
        samePartCounts[i]! += await countSameParts(content, detected, retake)
    const counts = compare(photo, detected)
    for (const key of Object.keys(totals) as (keyof Counts)[]) totals[key] += counts[key]
    printCounts(photo.split('/').at(-1)!, counts)
  }
  printCounts('all', totals)
  printRow('target', [
    '',
    ...Object.values(metrics).map(({ target }) => (target ? `${target} %` : '')),
    'under 3 %',
  ])
  printMistakes()
  printAccuracyByConfidence()
  if (isOnce) return
  const shares = Object.keys(retakes).map(
    (name, i) => `${name} ${percent(samePartCounts[i]!, totals.detected)}`,
  )
  console.log(`same part when the photo is taken again: ${shares.join(', ')} (target: 90 %)\n`)
}

const ownPhotos = process.argv.slice(2).filter((argument) => argument !== '--once')
const isOnce = process.argv.includes('--once')
const recogniser = createRecogniser()
const dataFolder = mkdtempSync(join(tmpdir(), 'recognition-'))
const pictures = new Pictures(dataFolder)

/** Recognises the copy of the photo that the server would save. */
async function recognise(photo: Buffer): Promise<FoundBrick[]> {
  const { path } = await pictures.saveScanPhoto(photo)
  return recogniser.recognise(await pictures.readPhoto(path))
}

if (ownPhotos.length > 0) await measure('your photos', ownPhotos)
else {
  await measure('samples', photosIn('../samples/'))
  await measure('other piles', photosIn('../../../tools/recognition/piles/'))
  const bricks = (photo: string) => readTruth(photo).bricks.length
  const [fullest] = photosIn('../samples/').sort((a, b) => bricks(b) - bricks(a))
  const large = await sharp(fullest!).resize(3000, 4000).jpeg().toBuffer()
  const times = []
  for (let i = 0; i < 5; i++) {
    const start = performance.now()
    await recognise(large)
    times.push((performance.now() - start) / 1000)
  }
  const seconds = times.sort((a, b) => a - b)[2]!.toFixed(2)
  console.log(`12 megapixels, ${bricks(fullest!)} bricks: ${seconds} s (target: under 1 s)`)
}
await Promise.all([pictures.decoders.close(), recogniser.close()])
rmSync(dataFolder, { recursive: true })
