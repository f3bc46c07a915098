import { world } from '../../bricks/world'
import { findNearestColour, colourNumbers } from './colours'

export interface ExportedBrick {
  readonly scan_number: number
  readonly scan_name: string
  readonly scan_date: string
  readonly part_num: string
  /** Red, green and blue as a JSON list. */
  readonly color: string
  /** Colour family, such as "Reds". */
  readonly color_name: string
  readonly is_transparent: number
}

type Cell = string | number

/** Stands for any colour in the part lists of other websites. */
const anyColourNumber = 9999

/** Part numbers of bricks that neither the recognition nor the user could identify. */
const unidentified = ['Unknown', 'Unrecognized']

interface Layout {
  readonly fileName: string
  readonly header: string
  /** Returns null for a brick that the list leaves out. */
  readonly toRow: (brick: ExportedBrick) => readonly Cell[] | null
}

/** Formats of the part list, by their name in the address. */
export const layouts: Readonly<Record<string, Layout>> = {
  vurorevizi: {
    fileName: 'vurorevizi-parts.csv',
    // The byte order mark at the beginning tells spreadsheets that the file is UTF-8.
    header: '\uFEFFScan number,Scan name,Scan date,Part,Part name,Category,Color,Quantity',
    toRow: (brick) => {
      const part = world().parts.get(brick.part_num)
      return [
        brick.scan_number,
        brick.scan_name,
        brick.scan_date.slice(0, 10),
        brick.part_num,
        part?.name ?? '',
        part?.category ?? '',
        colourOf(brick),
      ]
    },
  },
  rebrickable: {
    fileName: 'vurorevizi-to-rebrickable-parts.csv',
    header: 'Part,Color,Quantity',
    toRow: (brick) => {
      // Other websites reject rows without a part number.
      if (unidentified.includes(brick.part_num)) return null
      return [
        // Other websites don't know our numbers of printed parts, such as "98138-eye".
        brick.part_num.replace(/-.*/, ''),
        colourNumbers[colourOf(brick)] ?? anyColourNumber,
      ]
    },
  },
}

/** A part list as CSV. Equal bricks share one row, which ends with their quantity. */
export class PartList {
  readonly #rows = new Map<string, number>()

  constructor(private readonly layout: Layout) {}

  add(brick: ExportedBrick): void {
    const row = this.layout.toRow(brick)?.map(toCsvCell).join(',')
    if (row === undefined) return
    this.#rows.set(row, (this.#rows.get(row) ?? 0) + 1)
  }

  toString(): string {
    const rows = [...this.#rows].map(([row, quantity]) => `${row},${quantity}`)
    return [this.layout.header, ...rows, ''].join('\r\n')
  }
}

function colourOf({ color, color_name, is_transparent }: ExportedBrick): string {
  return findNearestColour(color, color_name, !!is_transparent).name
}

/**
 * Puts an apostrophe before everything that a spreadsheet would run as a formula. In many countries,
 * spreadsheets separate cells at semicolons instead of commas, so a formula may also begin inside the text.
 */
function toCsvCell(cell: Cell): string {
  if (typeof cell === 'number') return String(cell)
  const text = cell.replace(/(?<=(?:^|[;\t\r\n])[\s"]*)(?=[=+\-@])/g, "'")
  return /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
}
