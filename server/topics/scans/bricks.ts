import type { Context } from '../../context'
import type { Database, SqlValue } from '../../store/database'
import type { PomScanPart, PomScanPartBbox, PomScanPartBboxInput } from '../../schema.generated'
import { badInput } from '../../graphql/errors'
import type { Box, FoundBrick } from '../../bricks/recognition'
import { currentPartNumber, world } from '../../bricks/world'
import { scanIdBatches, type ScanRow } from './scan'

/** A brick in the photo of a scan, with the field names of the GraphQL API. */
export type Brick = Omit<PomScanPart, 'part' | '__typename'>

interface BrickRow {
  scan_id: string
  id: string
  part_num: string
  score: number
  is_available: number
  color_name: string
  color: string
  is_transparent: number
  is_print: number
  suggested: string
  bbox: string
  crop: string
}

/** `condition`: SQL that can use the tables `scans` and `scan_parts`. */
export function readBricks(db: Database, condition: string, ...values: SqlValue[]): Brick[] {
  const rows = db.all<BrickRow>(
    `select scan_parts.* from scans join scan_parts on scan_id = scans.id
     where ${condition} order by scans.number, scans.id, position`,
    ...values,
  )
  return rows.map((row) => ({
    part_id: row.id,
    scan_id: row.scan_id,
    part_num: row.part_num,
    score: row.score,
    is_available: row.is_available === 1,
    is_locked: false,
    color_name: row.color_name,
    color: JSON.parse(row.color) as number[],
    is_transparent: row.is_transparent === 1,
    is_print: row.is_print === 1,
    suggested_classes: JSON.parse(row.suggested) as string[],
    bbox: parseBox(row.bbox),
    crop: parseBox(row.crop),
  }))
}

/** The other bricks are left out, because a longer response would be rejected. */
const maxBricksPerResponse = 4_800

/** Like `readBricks`, but reads any number of scans without blocking other requests. */
export async function readAllBricks(
  context: Context,
  scans: readonly ScanRow[],
  condition: string,
  ...values: SqlValue[]
): Promise<Brick[]> {
  const bricks: Brick[] = []
  for await (const ids of scanIdBatches(context, scans)) {
    const isInBatch = 'scan_id in (select value from json_each(?))'
    for (const brick of readBricks(context.db, `${isInBatch} and ${condition}`, ids, ...values))
      bricks.push(brick)
    if (bricks.length >= maxBricksPerResponse) break
  }
  return bricks.slice(0, maxBricksPerResponse)
}

export function bricksOf(db: Database, scanId: string): Brick[] {
  return readBricks(db, 'scan_id = ?', scanId)
}

export interface PhotoSize {
  readonly width: number
  readonly height: number
}

export function addBrick(
  db: Database,
  scanId: string,
  id: string,
  position: number,
  brick: FoundBrick,
  photo: PhotoSize,
): void {
  db.run(
    `insert or replace into scan_parts
       (scan_id, id, position, part_num, score, color_name, color, is_transparent, suggested, bbox, crop)
     values (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    scanId,
    id,
    position,
    currentPartNumber(brick.part),
    brick.score,
    brick.family,
    JSON.stringify(brick.rgb),
    world().colours.get(brick.colour)?.transparent ?? false,
    // The suggestions include the recognised part, so that users can return to it after choosing another.
    serialiseSuggestions(brick.suggestions.map(({ part }) => part)),
    serialiseBox(brick.box),
    serialiseBox(cropAround(brick.box, photo)),
  )
}

export function serialiseSuggestions(partNumbers: readonly string[]): string {
  return JSON.stringify([...new Set(partNumbers.map(currentPartNumber))])
}

/** Returns the section of the photo that shows a brick: a square around its box with a margin, in pixels. */
function cropAround(box: Box, { width, height }: PhotoSize): Box {
  const minMargin = 20
  const boxWidth = (box.right - box.left) * width
  const boxHeight = (box.bottom - box.top) * height
  const marginX = Math.max(0, (boxHeight - boxWidth) / 2) + minMargin
  const marginY = Math.max(0, (boxWidth - boxHeight) / 2) + minMargin
  return {
    left: Math.max(0, box.left * width - marginX),
    top: Math.max(0, box.top * height - marginY),
    right: Math.min(width, box.right * width + marginX),
    bottom: Math.min(height, box.bottom * height + marginY),
  }
}

/** Cuts off what lies outside of the photo. `max`: size of the photo in the unit of the box. */
export function clampBox(box: PomScanPartBboxInput, max: PhotoSize = { width: 1, height: 1 }): Box {
  const clamped = {
    left: Math.max(0, box.left),
    top: Math.max(0, box.top),
    right: Math.min(max.width, box.right),
    bottom: Math.min(max.height, box.bottom),
  }
  if (clamped.left >= clamped.right || clamped.top >= clamped.bottom) throw badInput('The box is empty')
  return clamped
}

export function serialiseBox({ left, top, right, bottom }: Box): string {
  return JSON.stringify([left, top, right, bottom])
}

function parseBox(text: string): PomScanPartBbox {
  const [left, top, right, bottom] = JSON.parse(text) as number[]
  return { left, top, right, bottom }
}
