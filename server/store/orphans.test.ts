import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Sqlite from 'libsql'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { GetMediaFeed } from '../../src/features/community/post/operations.generated'
import { SaveUserCraft } from '../../src/features/photo/operations.generated'
import { world } from '../bricks/world'
import { TestClient, createPhoto, startTestServer } from '../testing/test-server'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'orphans-test-'))
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

const pictureOptions = { width: 327, recreateAvatar: false }

test.each(['delete from users where id = ?', 'delete from posts where author_id = ?'])(
  'the operator can delete users and posts with another SQLite program: %s',
  async (sql) => {
    const server = await startTestServer({}, folder)
    const [author, reader] = [await server.signIn(), await server.signIn()]
    const buildable_id = [...world().ideas.keys()][0]!
    const response = await author.request(SaveUserCraft, {
      buildable_id,
      image: await createPhoto(),
      ...pictureOptions,
    })
    const { id, media } = response.save_pom_user_craft!.craft!
    const picture = new URL(media!.main_image!.url!).pathname
    const userId = await author.readUserId()
    expect((await fetch(server.url + picture)).status).toBe(200)
    await server.close()

    const file = new Sqlite(join(folder, 'server.db'))
    file.exec('pragma foreign_keys = off')
    expect(file.prepare(sql).run([userId]).changes).toBe(1)
    file.close()

    const later = new Date(Date.now() + 120_000)
    const restarted = await startTestServer({ now: () => later }, folder)
    const { media_feed } = await new TestClient(restarted.url, reader.token).request(GetMediaFeed, {
      limit: 100,
      config_name: 'pom_mediafeed_ordered',
      ...pictureOptions,
    })
    expect(media_feed!.edges.length).toBeGreaterThan(0)
    expect(JSON.stringify(media_feed)).not.toContain(id)
    expect((await fetch(restarted.url + picture)).status).toBe(404)
    await restarted.close()
  },
)
