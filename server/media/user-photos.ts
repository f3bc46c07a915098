import { updateUserId, type Context } from '../context'
import type { Database } from '../store/database'
import type { PicturePath, Pictures } from './pictures'

/** Keeps the photos on the disk in step with the rows that name them. */
export class UserPhotos {
  readonly #referencedSql: string

  /** Takes the lists of all topics, see `Topic.photos`. */
  constructor(
    private readonly db: Database,
    private readonly pictures: Pictures,
    photoQueries: readonly string[],
  ) {
    this.#referencedSql = photoQueries.join(' union all ')
  }

  /** Removes the photos that rows have named and none names any more. */
  async removeUnreferenced(): Promise<void> {
    const unreferenced = this.#read(
      `select photo from lost_photos except select photo from (${this.#referencedSql})`,
    )
    await Promise.all(unreferenced.map((photo) => this.pictures.removePhoto(photo)))
    for (const photo of unreferenced) this.db.run('delete from lost_photos where photo = ?', photo)
  }

  /**
   * The tables may be older than the photos, or a crash came between a photo and its row: what no row has ever named is
   * put aside, unless it is younger than the longest work, in milliseconds. A row that names it brings it back.
   */
  async cleanUp(now: Date, gracePeriodMs: number): Promise<void> {
    await this.removeUnreferenced()
    await this.pictures.cleanUp(new Set(this.#read(this.#referencedSql)), now, gracePeriodMs)
  }

  #read(sql: string): PicturePath[] {
    return this.db.all<{ photo: string }>(sql).map(({ photo }) => photo)
  }
}

/** For a row that names it at once. Whose account was deleted meanwhile leaves nothing behind. */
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
