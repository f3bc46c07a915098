import { world } from '../../bricks/world'
import { findColour, partsServiceColours } from './colours'

/** Equal pieces of one scan. */
export interface ExportedParts {
  readonly scan_number: number
  readonly scan_name: string
  readonly scan_date: string
  readonly part_num: string
  /** Red, green and blue as a JSON list. */
  readonly color: string
  /** Its family. */
  readonly color_name: string
  readonly is_transparent: number
}

type Cell = string | number

/** Stands for any colour at the parts services. */
const anyColour = 9999

/** Both layouts; the names are part of the address. */
export const layouts = {
  vurorevizi: { file: 'vurorevizi-parts.csv', write: writeAll },
  rebrickable: { file: 'vurorevizi-to-rebrickable-parts.csv', write: writeForPartsService },
}

function writeAll(pieces: readonly ExportedParts[]): string {
  const rows = pieces.map((piece): Cell[] => {
    const part = world().parts.get(piece.part_num)
    const colour = findColour(piece.color, piece.color_name, !!piece.is_transparent)
    return [
      piece.scan_number,
      piece.scan_name,
      piece.scan_date.slice(0, 10),
      piece.part_num,
      part?.name ?? '',
      part?.category ?? '',
      colour.name,
    ]
  })
  const header = [
    'Scan number',
    'Scan name',
    'Scan date',
    'Part',
    'Part name',
    'Category',
    'Color',
    'Quantity',
  ]
  // The mark at the beginning tells spreadsheets that names may hold any letter.
  return `\uFEFF${toCsv([header, ...countEqual(rows)])}`
}

function writeForPartsService(pieces: readonly ExportedParts[]): string {
  const rows = pieces.map(({ part_num, color, color_name, is_transparent }): Cell[] => [
    part_num,
    partsServiceColours[findColour(color, color_name, !!is_transparent).name] ?? anyColour,
  ])
  return toCsv([['Part', 'Color', 'Quantity'], ...countEqual(rows)])
}

/** Each row once, with its number at the end. */
function countEqual(rows: readonly Cell[][]): Cell[][] {
  const counts = new Map<string, number>()
  for (const row of rows) {
    const key = JSON.stringify(row)
    counts.set(key, (counts.get(key) ?? 0) + 1)
  }
  return [...counts].map(([key, quantity]) => [...(JSON.parse(key) as Cell[]), quantity])
}

function toCsv(rows: readonly Cell[][]): string {
  return rows.map((row) => `${row.map(writeCell).join(',')}\r\n`).join('')
}

/** A text that a spreadsheet would run as a formula gets an apostrophe in front. */
function writeCell(cell: Cell): string {
  if (typeof cell === 'number') return String(cell)
  const text = /^[=+\-@\t\r]/.test(cell) ? `'${cell}` : cell
  return /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
}
