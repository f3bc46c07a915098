import type { Database } from '../store/database'
import type { PicturePath, Pictures } from './pictures'

/** Which photos the data still refer to. Each belongs to one user, or to nobody. */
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
    const readOwn = () => this.#read('where user_id = ?', user)
    const before = readOwn()
    deletion()
    // The user may have another way to sign in, and what is nobody's own others still see.
    const kept = new Set([...readOwn(), ...this.#read('where user_id is null')])
    await Promise.all(
      before.filter((photo) => !kept.has(photo)).map((photo) => this.pictures.removePhoto(photo)),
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
