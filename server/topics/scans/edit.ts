import { randomUUID } from 'node:crypto'
import { updateUserId, type Context } from '../../context'
import { badInput } from '../../graphql/errors'
import type { PoMScanPartInput, PomScanPartBboxInput } from '../../schema.generated'
import type { SqlValue } from '../../store/database'
import { validateName, validateNumber } from './validation'
import { currentPartNumber } from '../../bricks/world'
import {
  addBrick,
  clampBox,
  readBricks,
  serialiseBox,
  serialiseSuggestions,
  type PhotoSize,
  type Brick,
} from './bricks'
import { findOwnScan, photoSizeOf, recountBricks } from './scan'

const maxLabelLength = 40
const maxIdLength = 100
/**
 * Maximum number of bricks in a scan, more than any photo shows. Reading more at once would block other
 * requests.
 */
const maxBricksPerScan = 5000

interface ScanChange {
  readonly name?: string | null
  readonly number?: number | null
  readonly verifiedParts?: number | null
}

export function updateScan(context: Context, id: string, { name, number, verifiedParts }: ScanChange): void {
  const scan = findOwnScan(context, id)
  context.db.run(
    'update scans set name = ?, number = ?, verified_parts = ? where id = ?',
    name == null ? scan.name : validateName(name),
    number == null ? scan.number : validateNumber(number),
    Math.max(0, verifiedParts ?? scan.verified_parts),
    id,
  )
}

export async function deleteScan(context: Context, id: string): Promise<void> {
  const scan = findOwnScan(context, id)
  context.db.run('delete from scans where id = ?', id)
  await context.pictures.removePhoto(scan.photo)
}

/** Changes all given bricks or, if a change is invalid, none. Skips bricks that another phone has deleted. */
export function updateBricks(
  context: Context,
  scanId: string,
  changes: readonly (PoMScanPartInput | null)[],
): Brick[] {
  const { db } = context
  const scan = findOwnScan(context, scanId)
  const photo = photoSizeOf(scan)
  return db.transaction(() => {
    const ids = changes.flatMap((change) => {
      if (!change) return []
      const columns = toColumns(change, photo)
      const names = Object.keys(columns)
      const assignments = ['id = id', ...names.map((name) => `${name} = ?`)].join(', ')
      const isFound = db.run(
        `update scan_parts set ${assignments} where scan_id = ? and id = ?`,
        ...Object.values(columns),
        scanId,
        change.part_id,
      )
      return isFound ? [change.part_id] : []
    })
    recountBricks(db, scanId)
    const condition = 'scan_id = ? and scan_parts.id in (select value from json_each(?))'
    const changed = readBricks(db, condition, scanId, JSON.stringify(ids))
    const changedById = new Map(changed.map((brick) => [brick.part_id, brick]))
    return ids.map((id) => changedById.get(id)!)
  })
}

/**
 * Recognises the brick inside a box and adds it to the scan. Replaces the brick with the id `brickId` if
 * there is one.
 */
export async function addBrickInBox(
  context: Context,
  scanId: string,
  input: PomScanPartBboxInput,
  brickId: string = randomUUID(),
): Promise<Brick | undefined> {
  const { db, pictures, recogniser, limits } = context
  if (brickId.length > maxIdLength) throw badInput('The id of the part is too long')
  const box = clampBox(input)
  const scan = findOwnScan(context, scanId)
  if (scan.all_parts >= maxBricksPerScan) throw badInput('The scan has too many parts')
  limits.limitBoxes(context)
  const brick = await recogniser.recogniseBox(await pictures.readPhoto(scan.photo), box, context)
  // Throws if the scan was deleted or moved to another user during the recognition.
  findOwnScan(updateUserId(context), scanId)
  db.transaction(() => {
    const replaced = db.get<{ position: number }>(
      'select position from scan_parts where scan_id = ? and id = ?',
      scanId,
      brickId,
    )
    const position = replaced?.position ?? scan.all_parts
    addBrick(db, scanId, brickId, position, brick, photoSizeOf(scan))
    recountBricks(db, scanId)
  })
  return readBricks(db, 'scan_id = ? and scan_parts.id = ?', scanId, brickId)[0]
}

export function deleteBrick(context: Context, scanId: string, brickId: string): void {
  findOwnScan(context, scanId)
  context.db.transaction(() => {
    context.db.run('delete from scan_parts where scan_id = ? and id = ?', scanId, brickId)
    recountBricks(context.db, scanId)
  })
}

/** Returns the new values by column. Fields that the app has not sent are left out. */
function toColumns(change: PoMScanPartInput, photo: PhotoSize): Record<string, SqlValue> {
  const columns: Record<string, SqlValue> = {}
  if (change.bbox) columns.bbox = serialiseBox(clampBox(change.bbox))
  if (change.crop) columns.crop = serialiseBox(clampBox(change.crop, photo))
  if (change.part_num != null) columns.part_num = currentPartNumber(validateLabel(change.part_num))
  if (change.score != null) columns.score = change.score
  if (change.color_name != null) columns.color_name = validateLabel(change.color_name)
  if (change.color) columns.color = JSON.stringify(change.color.slice(0, 3).map((value) => toByte(value)))
  if (change.is_available != null) columns.is_available = change.is_available
  if (change.is_transparent != null) columns.is_transparent = change.is_transparent
  if (change.is_print != null) columns.is_print = change.is_print
  if (change.suggest) {
    const numbers = change.suggest
      .slice(0, 20)
      .flatMap((entry) => (entry ? [validateLabel(entry.part_num)] : []))
    columns.suggested = serialiseSuggestions(numbers)
  }
  return columns
}

/** Checks the length of a part number or colour name. */
function validateLabel(text: string): string {
  if (text.length > maxLabelLength) throw badInput('A part number or colour name is too long')
  return text
}

function toByte(value: number | null | undefined): number {
  return Math.min(255, Math.max(0, value ?? 0))
}
