import { randomUUID } from 'node:crypto'
import type { FoundPiece } from '../../bricks/recognition'
import { updateUserId, type Context } from '../../context'
import { badInput } from '../../graphql/errors'
import { type StoredPhoto, readUploadedPhoto } from '../../media/pictures'
import { validateName, validateNumber } from './validation'
import { addPiece } from './pieces'
import { nextPocketNumber, replacePile } from './pile'
import { findOwnScan, recountParts, scansOf, type ScanRow } from './scan'

/** Recognises the photo and keeps it as this phone's only draft, unless the phone has sent another one since. */
export async function saveDraft(context: Context, image: string, isDemo: boolean): Promise<ScanRow> {
  const { pictures, recogniser, limits, now } = context
  const sentAt = now().toISOString()
  const content = readUploadedPhoto(context, image)
  const assertNewest = trackNewestPhoto(context)
  limits.limitPhotos(context)
  recogniser.warmUp()
  const photo = await pictures.saveScanPhoto(content, context)
  let added: ReturnType<typeof addDraft>
  try {
    assertNewest()
    const pieces = await recogniser.recognise(await pictures.readPhoto(photo.path), context)
    assertNewest()
    added = addDraft(updateUserId(context), { photo, pieces, sentAt, isDemo })
  } catch (error) {
    await pictures.removePhoto(photo.path)
    throw error
  }
  await Promise.all(added.replaced.map((old) => pictures.removePhoto(old.photo)))
  return added.draft
}

/**
 * Counts the photos that this phone has sent. What it gives throws as soon as there is a newer one. The time wouldn't do:
 * once a clock was set back, it would take what is new for old.
 */
function trackNewestPhoto({ db, account }: Context): () => void {
  const readCount = () =>
    db.get<{ scans_sent: number }>('select scans_sent from accounts where id = ?', account)?.scans_sent
  db.run('update accounts set scans_sent = scans_sent + 1 where id = ?', account)
  const ownCount = readCount()
  return () => {
    if (readCount() !== ownCount) throw badInput('A newer photo has taken the place of this one')
  }
}

interface NewDraft {
  readonly photo: StoredPhoto
  readonly pieces: readonly FoundPiece[]
  readonly sentAt: string
  readonly isDemo: boolean
}

function addDraft(context: Context, { photo, pieces, sentAt, isDemo }: NewDraft) {
  const { db, userId, account } = context
  const id = randomUUID()
  return db.transaction(() => {
    // Those of phones that have signed out belong to none.
    const replaced = scansOf(context, 'draft').filter(
      ({ account_id }) => !account_id || account_id === account,
    )
    for (const old of replaced) db.run('delete from scans where id = ?', old.id)
    db.run(
      `insert into scans
         (id, user_id, account_id, kind, number, name, created_at, photo, photo_width, photo_height, is_demo)
       values (?, ?, ?, 'draft', ?, '', ?, ?, ?, ?, ?)`,
      id,
      userId,
      account,
      nextPocketNumber(db, userId),
      sentAt,
      photo.path,
      photo.width,
      photo.height,
      isDemo,
    )
    // Whoever looks through them meets first what is most likely wrong.
    const leastCertainFirst = pieces.toSorted((a, b) => a.score - b.score)
    leastCertainFirst.forEach((piece, position) => addPiece(db, id, randomUUID(), position, piece, photo))
    recountParts(db, id)
    return { draft: findOwnScan(context, id), replaced }
  })
}

interface CommitOptions {
  /** Of the draft; without one, what this phone has scanned last. */
  readonly id?: string | null
  readonly kind: 'current' | 'pocket'
  readonly number?: number | null
  readonly name?: string | null
}

interface CommittedScan {
  readonly id: string
  /** The number of the pocket that another phone's pile has become. */
  readonly pocket?: number
}

/** Turns a draft into a scan that counts. Asked again, it answers the scan that the draft became. */
export async function commitDraft(context: Context, options: CommitOptions): Promise<CommittedScan> {
  const { db, userId, pictures, now } = context
  const draft = options.id ? findOwnScan(context, options.id) : findLatestScan(context)
  if (draft.kind !== 'draft') return { id: draft.id }
  const number = validateNumber(options.number ?? nextPocketNumber(db, userId))
  const name = validateName(options.name ?? '')
  const replaced = db.transaction(() => {
    const piles = options.kind === 'current' ? scansOf(context, 'current') : []
    const results = piles.map((old) => ({ photo: old.photo, pocket: replacePile(context, old) }))
    db.run(
      'update scans set kind = ?, number = ?, name = ?, kept_at = ? where id = ?',
      options.kind,
      number,
      name,
      now().toISOString(),
      draft.id,
    )
    return results
  })
  const removed = replaced.filter(({ pocket }) => pocket === null)
  await Promise.all(removed.map(({ photo }) => pictures.removePhoto(photo)))
  return { id: draft.id, pocket: replaced.find(({ pocket }) => pocket !== null)?.pocket ?? undefined }
}

function findLatestScan({ db, userId, account }: Context): ScanRow {
  const latest = db.get<ScanRow>(
    'select * from scans where user_id = ? and account_id = ? order by rowid desc limit 1',
    userId,
    account,
  )
  if (!latest) throw badInput('There is no scan to keep')
  return latest
}
