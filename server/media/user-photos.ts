import { updateUserId, type Context } from '../context'
import type { Database } from '../store/database'
import type { PicturePath, Pictures } from './pictures'

/** Deletes photos that the database no longer refers to. */
export class UserPhotos {
  readonly #referencedSql: string

  /**
   * `photoQueries`: the `photosSql` of each topic, which selects the photos that the topic's tables refer to.
   */
  constructor(
    private readonly db: Database,
    private readonly pictures: Pictures,
    photoQueries: readonly string[],
  ) {
    this.#referencedSql = photoQueries.join(' union all ')
  }

  /**
   * Deletes photos that are no longer used. Database triggers add a photo to `lost_photos` when the row that
   * refers to it is deleted or changed. Errors are only logged, because the next clean-up tries again.
   */
  async removeUnreferenced(): Promise<void> {
    const unreferenced = this.#read(
      `select photo from lost_photos except select photo from (${this.#referencedSql})`,
    )
    // Deletes one photo after another: thousands at once would keep other requests from reading files.
    const errors: unknown[] = []
    for (const photo of unreferenced)
      try {
        await this.pictures.removePhoto(photo)
        this.db.run('delete from lost_photos where photo = ?', photo)
      } catch (error) {
        // A file that can't be deleted must not keep the other photos on the disk.
        errors.push(error)
      }
    // The other errors usually have the same cause.
    if (errors.length) console.error(errors[0])
  }

  /**
   * Deletes the photos whose database row was deleted. Photos that never had a row go into the trash instead:
   * the server may have crashed before saving the row, or the database may be an older backup.
   * `gracePeriodMs`: newer photos stay, because their rows may not be saved yet.
   */
  async cleanUp(now: Date, gracePeriodMs: number): Promise<void> {
    await this.removeUnreferenced()
    await this.pictures.cleanUp(new Set(this.#read(this.#referencedSql)), now, gracePeriodMs)
  }

  #read(sql: string): PicturePath[] {
    return this.db.all<{ photo: string }>(sql).map(({ photo }) => photo)
  }
}

/**
 * Saves a photo. The caller must save its path in the database immediately. If the account was deleted while
 * the photo was being processed, removes the photo and throws.
 */
export async function saveUserPhoto(context: Context, photo: Uint8Array): Promise<PicturePath> {
  const { limits, pictures } = context
  limits.limitPhotos(context)
  const path = await pictures.savePhoto(photo, context)
  try {
    updateUserId(context)
  } catch (error) {
    await pictures.removePhoto(path)
    throw error
  }
  return path
}
