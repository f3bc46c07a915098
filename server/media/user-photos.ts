import type { Database } from '../store/database'
import type { PicturePath, Pictures } from './pictures'

/** Which photos the data still refer to. */
export class UserPhotos {
  readonly #listed: string

  /** Takes the lists of all topics, see `Topic.photos`. */
  constructor(
    private readonly db: Database,
    private readonly pictures: Pictures,
    lists: readonly string[],
  ) {
    this.#listed = `(${lists.join(' union all ')})`
  }

  /** Does what deletes a user, and removes the photos that only this user had. */
  async removeWith(user: string, deletion: () => void): Promise<void> {
    const own = this.#read('where user_id = ?', user)
    deletion()
    const stillUsed = new Set(
      this.#read('where photo in (select value from json_each(?))', JSON.stringify(own)),
    )
    await Promise.all(
      own.filter((photo) => !stillUsed.has(photo)).map((photo) => this.pictures.removePhoto(photo)),
    )
  }

  /** Their scan or post is gone, or a crash came between the photo and its place in the data. */
  async removeUnused(now: Date): Promise<void> {
    await this.pictures.removeUnused(new Set(this.#read()), now)
  }

  #read(condition = '', ...values: string[]): PicturePath[] {
    const rows = this.db.all<{ photo: string }>(`select photo from ${this.#listed} ${condition}`, ...values)
    return rows.map(({ photo }) => photo)
  }
}
