// Measures the recogniser on photos whose truth is known: `npm run bench:recognition`, or with paths of photos of your own.
import { mkdtempSync, readFileSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import sharp from 'sharp'
import { Pictures } from '../../media/pictures'
import { readCatalogue } from '../catalogue'
import { intersectionOverUnion } from './detect'
import { createRecogniser, type Box, type FoundPiece } from './index'

interface Piece {
  readonly part: string
  readonly colour: string
  readonly box: Box
  readonly visible: number
}

const figures = {
  found: { title: 'found', target: 95 },
  family: { title: 'colour family', target: 90 },
  colour: { title: 'exact colour', target: undefined },
  first: { title: 'part first', target: 60 },
  five: { title: 'among five', target: 85 },
} as const
type Figure = keyof typeof figures
type Count = Record<Figure | 'pieces' | 'false' | 'told', number>

const nothing = (): Count => ({
  pieces: 0,
  found: 0,
  family: 0,
  colour: 0,
  first: 0,
  five: 0,
  false: 0,
  told: 0,
})
const folder = (name: string) => {
  const path = fileURLToPath(new URL(name, import.meta.url))
  return readdirSync(path)
    .filter((file) => /^\d+\.(?:jpg|webp)$/.test(file)) // the demo was chosen for being recognised well
    .sort()
    .map((file) => path + file)
}
const families = new Map(readCatalogue().colours.map(({ name, family }) => [name, family]))
/** Which part was taken for which, and how often. */
const mistaken = new Map<string, number>()
/** How sure it was of a name, and whether that was right. */
const named: { readonly score: number; readonly isRight: boolean }[] = []
const percent = (part: number, all: number) => `${((100 * part) / Math.max(1, all)).toFixed(1)} %`

/** The truth lies beside the photo, under the same name. */
function readTruth(photo: string): { pieces: Piece[]; hidden: Piece[] } {
  const truth = JSON.parse(readFileSync(photo.replace(/\.\w+$/, '.json'), 'utf8')) as {
    pieces: Piece[]
    mostlyHidden?: Piece[]
  }
  const all = [...truth.pieces, ...(truth.mostlyHidden ?? [])]
  const half = (piece: Piece) => piece.visible >= 0.5
  return { pieces: all.filter(half), hidden: all.filter((piece) => !half(piece)) }
}

/** Each piece counts for one find at most, the best fitting first. Finding one that is mostly hidden is neither right nor wrong. */
function compare(photo: string, found: readonly FoundPiece[]): Count {
  const { pieces, hidden } = readTruth(photo)
  const pairs = [...pieces, ...hidden]
    .flatMap((piece) =>
      found.map((find) => ({ piece, find, shared: intersectionOverUnion(piece.box, find.box) })),
    )
    .filter(({ shared }) => shared >= 0.5)
    .sort((a, b) => b.shared - a.shared)
  const match = new Map<Piece, FoundPiece>()
  const taken = new Set<FoundPiece>()
  for (const { piece, find } of pairs) {
    if (match.has(piece) || taken.has(find)) continue
    match.set(piece, find)
    taken.add(find)
  }
  const count = nothing()
  count.pieces = pieces.length
  count.told = found.length
  count.false = found.length - taken.size
  for (const find of found) if (!taken.has(find)) named.push({ score: find.score, isRight: false })
  for (const piece of pieces) {
    const find = match.get(piece)
    if (!find) continue
    count.found++
    if (find.family === families.get(piece.colour)) count.family++
    if (find.colour === piece.colour) count.colour++
    named.push({ score: find.score, isRight: find.part === piece.part })
    if (find.part === piece.part) count.first++
    else {
      const mistake = `${piece.part} for ${find.part}`
      mistaken.set(mistake, (mistaken.get(mistake) ?? 0) + 1)
    }
    if (find.suggestions.some(({ part }) => part === piece.part)) count.five++
  }
  return count
}

const row = (name: string, cells: readonly string[]) =>
  console.log(name.padEnd(24) + cells.map((cell) => cell.padStart(14)).join(''))
const show = (name: string, count: Count) =>
  row(name, [
    String(count.pieces),
    ...(Object.keys(figures) as Figure[]).map((figure) => percent(count[figure], count.pieces)),
    percent(count.false, count.told),
  ])

/** Whether it is right as often as it is sure. */
function showSureness(): void {
  const bounds = [0, 0.3, 0.5, 0.7, 0.9, 1.01]
  const groups = bounds.slice(1).map((end, i) => ({
    title: `${100 * bounds[i]!} to ${Math.min(100, 100 * end)} %`,
    names: named.filter(({ score }) => score >= bounds[i]! && score < end),
  }))
  row(
    'so sure of the name',
    groups.map(({ title }) => title),
  )
  row(
    'pieces',
    groups.map(({ names }) => String(names.length)),
  )
  row(
    'right',
    groups.map(({ names }) => percent(names.filter(({ isRight }) => isRight).length, names.length)),
  )
  named.length = 0
}

/** The same photo taken again: from so much higher, and with the phone turned by so many degrees. */
const again = { 'from higher': [1.11, 0], 'a little turned': [1, 5] } as const

/** How many pieces keep their first name when the photo is taken again. */
async function countSame(
  photo: Buffer,
  found: readonly FoundPiece[],
  [higher, degrees]: readonly [number, number],
) {
  const { width, height } = await sharp(photo).metadata()
  const { dominant: background } = await sharp(photo).stats()
  const [across, along] = [(width * (higher - 1)) / 2, (height * (higher - 1)) / 2].map(Math.round) as [
    number,
    number,
  ]
  const wider = await sharp(photo)
    .extend({ left: across, right: across, top: along, bottom: along, background })
    .toBuffer()
  const taken = await sharp(wider)
    .rotate(degrees, { background })
    .jpeg()
    .toBuffer({ resolveWithObject: true })
  const [cos, sin] = [Math.cos((degrees * Math.PI) / 180), Math.sin((degrees * Math.PI) / 180)]
  const middle = ({ left, right, top, bottom }: Box, { width, height }: { width: number; height: number }) =>
    [((left + right - 1) / 2) * width, ((top + bottom - 1) / 2) * height] as const
  const others = await recognise(taken.data)
  return found.filter((piece) => {
    const [x, y] = middle(piece.box, { width, height })
    const near = others
      .map((other) => {
        const [u, v] = middle(other.box, taken.info)
        return { other, far: Math.hypot(u - (cos * x - sin * y), v - (sin * x + cos * y)) }
      })
      .sort((a, b) => a.far - b.far)[0]
    const size = Math.min(
      (piece.box.right - piece.box.left) * width,
      (piece.box.bottom - piece.box.top) * height,
    )
    return near && near.far < size / 3 && near.other.part === piece.part
  }).length
}

async function measure(title: string, photos: readonly string[]): Promise<void> {
  const all = nothing()
  row(title, ['pieces', ...Object.values(figures).map((figure) => figure.title), 'false finds'])
  const same = Object.keys(again).map(() => 0)
  for (const photo of photos) {
    const content = readFileSync(photo)
    const found = await recognise(content)
    for (const [i, way] of Object.values(again).entries()) same[i]! += await countSame(content, found, way)
    const count = compare(photo, found)
    for (const key of Object.keys(all) as (keyof Count)[]) all[key] += count[key]
    show(photo.split('/').at(-1)!, count)
  }
  show('all', all)
  row('target', [
    '',
    ...Object.values(figures).map(({ target }) => (target ? `${target} %` : '')),
    'under 5 %',
  ])
  const often = [...mistaken].sort((a, b) => b[1] - a[1]).slice(0, 8)
  console.log(`most often taken ${often.map(([mistake, times]) => `${mistake} (${times})`).join(', ')}`)
  mistaken.clear()
  showSureness()
  const kept = Object.keys(again).map((way, i) => `${way} ${percent(same[i]!, all.told)}`)
  console.log(`keep their name when the photo is taken again ${kept.join(', ')} (target: 90 %)\n`)
}

const recogniser = createRecogniser()
const dataFolder = mkdtempSync(join(tmpdir(), 'recognition-'))
const pictures = new Pictures(dataFolder)

/** In the copy that the server keeps. */
async function recognise(photo: Buffer): Promise<FoundPiece[]> {
  const { path } = await pictures.saveScanPhoto(photo)
  return recogniser.recognise(await pictures.readPhoto(path))
}

const own = process.argv.slice(2)
if (own.length > 0) await measure('your photos', own)
else {
  await measure('samples', folder('../samples/'))
  await measure('other piles', folder('../../../tools/recognition/piles/'))
  const pieces = (photo: string) => readTruth(photo).pieces.length
  const [fullest] = folder('../samples/').sort((a, b) => pieces(b) - pieces(a))
  const large = await sharp(fullest!).resize(3000, 4000).jpeg().toBuffer()
  const times = []
  for (let i = 0; i < 5; i++) {
    const start = performance.now()
    await recognise(large)
    times.push((performance.now() - start) / 1000)
  }
  const seconds = times.sort((a, b) => a - b)[2]!.toFixed(2)
  console.log(`12 megapixels, ${pieces(fullest!)} pieces: ${seconds} s (target: under 2 s)`)
}
await Promise.all([pictures.decoders.close(), recogniser.close()])
rmSync(dataFolder, { recursive: true })
