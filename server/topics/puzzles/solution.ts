import type { Context } from '../../context'
import { badInput } from '../../graphql/errors'
import { readUploadedPhoto } from '../../media/pictures'
import { saveUserPhoto } from '../../media/user-photos'
import type { MutationUpdate_Puzzle_SolutionArgs } from '../../schema.generated'
import type { Database } from '../../store/database'

export interface Solution {
  readonly puzzle_id: string
  readonly progress: 'not_started' | 'picking_bricks' | 'solving' | 'solved'
  readonly hints: string | null
  readonly photo: string | null
  readonly is_viewed: number
  readonly solved_at: string | null
}

const maxHintsLength = 2000

export function solutionsOf(db: Database, user: string): Map<string, Solution> {
  const rows = db.all<Solution>(
    'select puzzle_id, progress, hints, photo, is_viewed, solved_at from solutions where user_id = ?',
    user,
  )
  return new Map(rows.map((row) => [row.puzzle_id, row]))
}

/**
 * Returns what other users may see: the solved puzzles. Their photos are left out, because they aren't
 * reviewed.
 */
export function publicSolutions(db: Database, user: string): Map<string, Solution> {
  const solved = [...solutionsOf(db, user).values()].filter(({ progress }) => progress === 'solved')
  return new Map(solved.map((one) => [one.puzzle_id, { ...one, photo: null }]))
}

/** Changes the given fields and keeps the others. Only a request without any fields removes the photo. */
export async function saveSolution(
  context: Context,
  changes: MutationUpdate_Puzzle_SolutionArgs,
): Promise<void> {
  const { db, pictures, limits, now } = context
  const { puzzle_id: id, image, progress, client_hints: hints } = changes
  if (hints != null && !isValidHints(hints)) throw badInput('The hints must be a short JSON object')
  if (hints != null) limits.assertDiskSpace()
  const photo = image == null ? null : await saveUserPhoto(context, readUploadedPhoto(context, image))
  const removesPhoto = image == null && progress == null && hints == null

  const { userId } = context
  const old = solutionsOf(db, userId).get(id)
  // A phone that was offline may report older progress later, but solved puzzles stay solved.
  const newProgress =
    old?.progress === 'solved' ? old.progress : (progress?.toLowerCase() ?? old?.progress ?? 'not_started')
  db.run(
    `insert into solutions (user_id, puzzle_id, progress, hints, photo, is_viewed, solved_at)
     values (?, ?, ?, ?, ?, ?, ?)
     on conflict do update set progress = excluded.progress, hints = excluded.hints, photo = excluded.photo,
       is_viewed = excluded.is_viewed, solved_at = excluded.solved_at`,
    userId,
    id,
    newProgress,
    hints ?? old?.hints ?? null,
    photo ?? (removesPhoto ? null : (old?.photo ?? null)),
    // A newly solved puzzle is marked as new until the user has viewed it.
    newProgress === old?.progress ? !!old.is_viewed : false,
    newProgress === 'solved' ? (old?.solved_at ?? now().toISOString()) : null,
  )
  if (old?.photo && (photo || removesPhoto)) await pictures.removePhoto(old.photo)
}

function isValidHints(text: string): boolean {
  if (text.length > maxHintsLength) return false
  try {
    const value: unknown = JSON.parse(text)
    return typeof value === 'object' && value !== null && !Array.isArray(value)
  } catch {
    return false
  }
}
