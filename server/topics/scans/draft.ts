import { randomUUID } from 'node:crypto'
import type { FoundBrick } from '../../bricks/recognition'
import { updateUserId, type Context } from '../../context'
import { badInput } from '../../graphql/errors'
import { type StoredPhoto, readUploadedPhoto } from '../../media/pictures'
import { validateName, validateNumber } from './validation'
import { addBrick } from './bricks'
import { nextPocketNumber, replaceQuickPlayScan } from './quick-play'
import { findOwnScan, recountBricks, scansOf, type ScanRow } from './scan'

/** Recognises the bricks in a photo and saves both as the phone's only draft. */
export async function saveDraft(context: Context, image: string, isDemo: boolean): Promise<ScanRow> {
  const { pictures, recogniser, limits, now } = context
  const sentAt = now().toISOString()
  const content = readUploadedPhoto(context, image)
  const isReplaced = trackNewestPhoto(context)
  const assertNewest = () => {
    if (isReplaced()) throw badInput('A newer photo has replaced this one')
  }
  limits.limitPhotos(context)
  recogniser.warmUp()
  const photo = await pictures.saveScanPhoto(content, context)
  let added: ReturnType<typeof addDraft>
  try {
    assertNewest()
    const bricks = await recogniser.recognise(await pictures.readPhoto(photo.path), context, isReplaced)
    assertNewest()
    added = addDraft(updateUserId(context), { photo, bricks, sentAt, isDemo })
  } catch (error) {
    await pictures.removePhoto(photo.path)
    throw error
  }
  await Promise.all(added.replaced.map((old) => pictures.removePhoto(old.photo)))
  return added.draft
}

/**
 * Returns a function that tells whether the phone has sent a newer photo. Compares the number of photos
 * instead of their times, which would be wrong after the server's clock was set back.
 */
function trackNewestPhoto({ db, account }: Context): () => boolean {
  const readCount = () =>
    db.get<{ scans_sent: number }>('select scans_sent from accounts where id = ?', account)?.scans_sent
  db.run('update accounts set scans_sent = scans_sent + 1 where id = ?', account)
  const ownCount = readCount()
  return () => readCount() !== ownCount
}

interface NewDraft {
  readonly photo: StoredPhoto
  readonly bricks: readonly FoundBrick[]
  readonly sentAt: string
  readonly isDemo: boolean
}

function addDraft(context: Context, { photo, bricks, sentAt, isDemo }: NewDraft) {
  const { db, userId, account } = context
  const id = randomUUID()
  return db.transaction(() => {
    // Drafts without an account are from phones that have signed out. They are replaced too.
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
    // The user reviews the bricks in this order, so the ones that are probably wrong come first.
    const leastCertainFirst = bricks.toSorted((a, b) => a.score - b.score)
    leastCertainFirst.forEach((brick, position) => addBrick(db, id, randomUUID(), position, brick, photo))
    recountBricks(db, id)
    return { draft: findOwnScan(context, id), replaced }
  })
}

interface CommitOptions {
  /** Id of the draft. Without an id, the draft from the phone's latest photo is used. */
  readonly id?: string | null
  readonly kind: 'current' | 'pocket'
  readonly number?: number | null
  readonly name?: string | null
}

interface CommittedScan {
  readonly id: string
  /** Set if the previous quick-play scan has become a pocket: the number of that pocket. */
  readonly pocket?: number
}

/**
 * Turns a draft into a quick-play scan or a pocket. Returns the existing scan if the app repeats the request
 * after a lost response.
 */
export async function commitDraft(context: Context, options: CommitOptions): Promise<CommittedScan> {
  const { db, userId, pictures, now } = context
  const draft = options.id ? findOwnScan(context, options.id) : findLatestScan(context)
  if (draft.kind !== 'draft') return { id: draft.id }
  const number = validateNumber(options.number ?? nextPocketNumber(db, userId))
  const name = validateName(options.name ?? '')
  const replaced = db.transaction(() => {
    const oldScans = options.kind === 'current' ? scansOf(context, 'current') : []
    const results = oldScans.map((old) => ({
      photo: old.photo,
      pocket: replaceQuickPlayScan(context, old, draft),
    }))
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
  if (!latest) throw badInput('There is no scan to save')
  return latest
}
