import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { sitePages } from '../../../src/app/links/site-pages'
import { MergeProfiles } from '../../../src/core/session/operations.generated'
import { supportedLanguageCodes } from '../../language'
import { GetPocketIdea } from '../../../src/features/ideas/idea-page/operations.generated'
import { SaveUserCraft } from '../../../src/features/photo/operations.generated'
import { UpdateUserProfile } from '../../../src/features/profile/operations.generated'
import { PublicUserMocs } from '../../../src/features/profile/page/operations.generated'
import { world } from '../../bricks/world'
import { TestClient, createPhoto, startTestServer, type TestServer } from '../../testing/test-server'
import { siteTexts } from './texts'

const pictureOptions = { width: 327, recreateAvatar: false }

let server: TestServer
let clockOffsetMs = 0
beforeAll(async () => {
  server = await startTestServer({ now: () => new Date(Date.now() + clockOffsetMs) })
  const app = join(server.dataFolder, 'app')
  mkdirSync(app)
  writeFileSync(
    join(app, 'index.html'),
    '<head><title>Stavlin</title><meta name="description" content="About the app" /></head>',
  )
  writeFileSync(join(app, 'worker.js'), 'work()')
})
afterAll(() => server.close())

const openPage = (path: string, headers: Record<string, string> = {}) => fetch(server.url + path, { headers })

test.each(sitePages)('/%s opens in every language, and only the app can embed it', async (name) => {
  for (const language of supportedLanguageCodes) {
    const page = await openPage(`/${name}`, { 'accept-language': `xx, ${language};q=0.8, en;q=0.1` })
    expect(page.status).toBe(200)
    expect(page.headers.get('content-language')).toBe(language)
    expect(page.headers.get('content-security-policy')).toContain("frame-ancestors 'self'")
  }
  expect(await (await openPage(`/${name}/?lang=fr`)).text()).toContain(siteTexts.fr.openApp)
  expect(await (await openPage(`/${name}?hideHeaderAndFooter=true`)).text()).not.toContain('<header>')
})

test('a submitted idea appears among the designs of its author', async () => {
  const session = await fetch(`${server.url}/auth/anonymous`, { method: 'POST' })
  const cookie = session.headers.get('set-cookie')!
  expect(cookie).toMatch(/HttpOnly; SameSite=Strict/)
  const { token } = (await session.json()) as { token: string }
  const content = Buffer.from(await createPhoto(), 'base64')
  const submit = async (changes: Record<string, string | Blob> = {}, sentCookie = cookie.split(';')[0]!) => {
    const form = new FormData()
    const fields = {
      title: '<i>Bo’s boat</i>',
      genre: 'Ships',
      partCount: '42',
      notes: `${'x'.repeat(1000)}\n${'y'.repeat(999)}`,
      photo: new Blob([content]),
    }
    for (const [name, value] of Object.entries({ ...fields, ...changes })) form.set(name, value)
    const options = {
      method: 'POST',
      body: form,
      headers: { cookie: sentCookie },
      redirect: 'manual',
    } as const
    return fetch(`${server.url}/submit/?hideHeaderAndFooter=true`, options)
  }

  expect((await submit({}, '')).status).toBe(422)
  expect((await submit({}, 'phone=guess')).status).toBe(422)
  expect((await submit({ partCount: '-1' })).status).toBe(422)
  const refused = await submit({ photo: new Blob(['no photo']) })
  expect(refused.status).toBe(422)
  const said = await refused.text()
  expect(said).toContain('value="&lt;i&gt;Bo’s boat&lt;/i&gt;"')
  expect(said).toContain(siteTexts.en.submit.badPhoto)
  // If the disk is full, the page must not ask for another photo.
  const { pictures } = server.services
  const log = vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  vi.spyOn(pictures, 'savePhoto').mockRejectedValueOnce(new Error('ENOSPC'))
  expect(await (await submit()).text()).toContain(siteTexts.en.submit.failed)
  expect(log).toHaveBeenCalledOnce()
  log.mockRestore()
  const tooLarge = await submit({ photo: new Blob([Buffer.alloc(22 * 1024 * 1024)]) })
  expect(await tooLarge.text()).toMatch(/role="alert">This photo is too large/)
  // Submitting the same idea again after a lost response does not create a second one.
  for (let time = 0; time < 2; time++)
    expect((await submit()).headers.get('location')).toBe('/submit/?hideHeaderAndFooter=true&sent=')

  const client = new TestClient(server.url, token)
  const userId = await client.readUserId()
  const reader = await server.signIn()
  const mocs = await reader.request(PublicUserMocs, { userId, first: 16, after: '', width: 327 })
  expect(mocs.public_user!.rbr_mocs!.edges).toMatchObject([{ name: '<i>Bo’s boat</i>', part_count: 42 }])
  const id = mocs.public_user!.rbr_mocs!.edges[0]!.id!
  const { pom_buildable } = await reader.request(GetPocketIdea, { itemId: id, ...pictureOptions })
  expect(pom_buildable).toMatchObject({ __typename: 'POMMoc', user: { id: userId } })
  expect(await (await openPage(`/ideas/${id}`)).text()).toContain(
    '<title>&lt;i&gt;Bo’s boat&lt;/i&gt; – Stavlin</title>',
  )

  // The user is merged into another one while the photo is being saved.
  const savePhoto = pictures.savePhoto.bind(pictures)
  vi.spyOn(pictures, 'savePhoto').mockImplementationOnce(async (content) => {
    await reader.request(MergeProfiles, { sourceToken: token, targetToken: reader.token })
    return savePhoto(content)
  })
  expect((await submit({ title: 'Tower' })).status).toBe(303)
  const mergedId = await reader.readUserId()
  const all = await reader.request(PublicUserMocs, { userId: mergedId, first: 16, after: '', width: 327 })
  expect(all.public_user!.rbr_mocs!.edges.map((each) => each!.name)).toEqual(['Tower', '<i>Bo’s boat</i>'])
})

test('a half-written idea belongs to the phone, even if a user signs in before submitting it', async () => {
  const answer = await fetch(`${server.url}/auth/anonymous`, { method: 'POST' })
  const { uid, token } = (await answer.json()) as { uid: string; token: string }
  const cookie = answer.headers.get('set-cookie')!
  const owner = async () =>
    /data-owner="(.*)"/.exec(await (await openPage('/submit', { cookie })).text())?.[1]
  expect(await owner()).toBe(uid)
  const { token: targetToken } = await server.signIn()
  await new TestClient(server.url, token).request(MergeProfiles, { sourceToken: token, targetToken })
  expect(await owner()).toBe(uid)
})

test('links open the app, and have a preview of what they show', async () => {
  const client = await server.signIn()
  await client.request(UpdateUserProfile, { username: 'worker.js' })
  const idea = [...world().ideas.values()].find(({ secret, author }) => !secret && author)!
  const answer = await client.request(SaveUserCraft, {
    buildable_id: idea.id,
    image: await createPhoto(),
    ...pictureOptions,
  })
  const postId = answer.save_pom_user_craft!.craft!.id
  const titleOf = async (path: string, language = 'en') => {
    const page = await (await openPage(path, { 'accept-language': language })).text()
    return [/<title>(.*?)<\/title>/.exec(page)?.[1], /og:image" content="(.*?)"/.exec(page)?.[1]] as const
  }

  const [title, picture] = await titleOf(`/ideas/${idea.id}`)
  expect(title).toContain(idea.title.slice(0, 3))
  expect((await titleOf(`/ideas/${idea.id}`, 'zh-CN'))[0]).toMatch(/\p{Script=Han}/u)
  expect((await fetch(picture!.replaceAll('&amp;', '&'))).status).toBe(200)
  // Photos under review have no preview.
  expect(await titleOf(`/posts/${postId}`)).toEqual(['Stavlin', undefined])
  clockOffsetMs = 61_000
  expect((await titleOf(`/posts/${postId}`))[1]).toContain('/pictures/photos/')
  const person = world().people[0]!
  for (const path of [`/${person.id}`, `/${person.username}`])
    expect((await titleOf(path))[0]).toBe(`@${person.username} – Stavlin`)
  const puzzle = [...world().ideas.values()].find(({ secret }) => secret)!
  for (const path of ['/workshop', '/ideas/none', `/ideas/${puzzle.id}`])
    expect((await titleOf(path))[0]).toBe('Stavlin')
  expect(await (await openPage('/worker.js')).text()).toBe('work()')
  // For an unknown username, browsers get the app, which says that the profile doesn't exist.
  const accept = 'text/html,*/*;q=0.8'
  expect(await (await openPage('/nobody.here', { accept })).text()).toContain('About the app')
  expect((await openPage('/nobody.here')).status).toBe(404)
})
