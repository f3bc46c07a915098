import { randomUUID } from 'node:crypto'
import { UnreadablePhoto } from '../../bricks/recognition'
import type { Context } from '../../context'
import { badInput } from '../../graphql/errors'
import { sentPhoto } from '../../media/pictures'
import { checkName, checkNumber } from './checks'
import { addPiece } from './pieces'
import { countParts, ownScan, scansOf, type ScanRow } from './scan'

/** Recognises the photo and keeps it as the user's only draft, unless a photo that was sent later was ready sooner. */
export async function saveDraft(context: Context, image: string, isDemo: boolean): Promise<ScanRow> {
  const { db, userId, pictures, recogniser, limits, address, now } = context
  const sentAt = now().toISOString()
  const content = sentPhoto(context, image)
  await limits.newPhoto(address)
  const [kept, found] = await Promise.allSettled([pictures.keepScan(content), recogniser.recognise(content)])
  if (kept.status === 'rejected') throw kept.reason
  const photo = kept.value
  if (found.status === 'rejected') {
    await pictures.removePhoto(photo.path)
    throw found.reason instanceof UnreadablePhoto ? badInput(found.reason.message) : found.reason
  }

  const id = randomUUID()
  const replaced = db.transaction(() => {
    if (db.get('select id from scans where user_id = ? and created_at > ?', userId, sentAt)) return null
    const before = scansOf(context, 'draft')
    db.run("delete from scans where user_id = ? and kind = 'draft'", userId)
    db.run(
      `insert into scans (id, user_id, kind, number, name, created_at, photo, photo_width, photo_height, is_demo)
       values (?, ?, 'draft', ?, '', ?, ?, ?, ?, ?)`,
      id,
      userId,
      nextNumber(context),
      sentAt,
      photo.path,
      photo.width,
      photo.height,
      isDemo,
    )
    found.value.forEach((piece, position) => addPiece(db, id, randomUUID(), position, piece, photo))
    countParts(db, id)
    return before
  })
  if (!replaced) {
    await pictures.removePhoto(photo.path)
    throw badInput('A newer photo has taken the place of this one')
  }
  await Promise.all(replaced.map((draft) => pictures.removePhoto(draft.photo)))
  return ownScan(context, id)
}

interface Use {
  readonly as: 'current' | 'pocket'
  readonly number?: number | null
  readonly name?: string | null
}

/** Turns the draft into a scan that counts. Asked again, it answers the scan that the draft became. */
export async function useDraft(context: Context, use: Use): Promise<string> {
  const { db, userId, pictures, now } = context
  const [draft] = scansOf(context, 'draft')
  if (!draft) {
    const last = db.get<{ id: string }>(
      'select id from scans where user_id = ? and kept_at is not null order by kept_at desc limit 1',
      userId,
    )
    if (!last) throw badInput('There is no scan to keep')
    return last.id
  }
  const number = checkNumber(use.number ?? nextNumber(context))
  const name = checkName(use.name ?? '')
  const replaced = use.as === 'current' ? scansOf(context, 'current') : []
  db.transaction(() => {
    for (const { id } of replaced) db.run('delete from scans where id = ?', id)
    db.run(
      'update scans set kind = ?, number = ?, name = ?, kept_at = ? where id = ?',
      use.as,
      number,
      name,
      now().toISOString(),
      draft.id,
    )
  })
  await Promise.all(replaced.map(({ photo }) => pictures.removePhoto(photo)))
  return draft.id
}

function nextNumber({ db, userId }: Context): number {
  const last = db.get<{ number: number | null }>(
    "select max(number) as number from scans where user_id = ? and kind = 'pocket'",
    userId,
  )
  return (last?.number ?? 0) + 1
}
