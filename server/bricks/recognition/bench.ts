// Measures the recogniser on photos whose truth is known: `npm run bench:recognition`, or with paths of photos of your own.
import { readFileSync, readdirSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import sharp from 'sharp'
import { readCatalogue } from '../catalogue'
import { overlap } from './find'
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
    .flatMap((piece) => found.map((find) => ({ piece, find, shared: overlap(piece.box, find.box) })))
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
  for (const piece of pieces) {
    const find = match.get(piece)
    if (!find) continue
    count.found++
    if (find.family === families.get(piece.colour)) count.family++
    if (find.colour === piece.colour) count.colour++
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

async function measure(title: string, photos: readonly string[]): Promise<void> {
  const all = nothing()
  row(title, ['pieces', ...Object.values(figures).map((figure) => figure.title), 'false finds'])
  for (const photo of photos) {
    const count = compare(photo, await recogniser.recognise(readFileSync(photo)))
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
  console.log(`most often taken ${often.map(([mistake, times]) => `${mistake} (${times})`).join(', ')}\n`)
  mistaken.clear()
}

const recogniser = createRecogniser()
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
    await recogniser.recognise(large)
    times.push((performance.now() - start) / 1000)
  }
  const seconds = times.sort((a, b) => a - b)[2]!.toFixed(2)
  console.log(`12 megapixels, ${pieces(fullest!)} pieces: ${seconds} s (target: under 2 s)`)
}
await recogniser.close()
