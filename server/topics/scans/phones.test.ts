import { readFileSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { DeleteAccount, MergeProfiles } from '../../../src/core/session/operations.generated'
import { UserPartsData } from '../../../src/features/parts-source/operations.generated'
import { PomScansSummary } from '../../../src/features/pockets/operations.generated'
import { UpdateUserProfile } from '../../../src/features/profile/operations.generated'
import { SavePuzzleSolution } from '../../../src/features/puzzles/operations.generated'
import { SaveScanDraft, UseScanDraft } from '../../../src/features/scanner/operations.generated'
import { world } from '../../bricks/world'
import {
  TestClient,
  createPhoto,
  fakeRecogniser,
  startTestServer,
  type TestServer,
} from '../../testing/test-server'

const width = 327

let server: TestServer
/** Number of bricks that the recogniser finds in the next photo. */
let nextBrickCount = 0
let lastPhotoUrl = ''
let duringRecognition: () => Promise<unknown> = async () => {}
let clockOffsetMs = 0
beforeAll(async () => {
  const recognise = async (content: Buffer) => {
    const found = await fakeRecogniser(Array.from({ length: nextBrickCount }, () => '3001')).recognise(
      content,
    )
    await duringRecognition()
    return found
  }
  server = await startTestServer({
    recogniser: { ...fakeRecogniser([]), recognise },
    now: () => new Date(Date.now() + clockOffsetMs),
  })
})
afterAll(() => server.close())

let phone: TestClient
let tablet: TestClient
beforeEach(async () => {
  duringRecognition = async () => {}
  ;[phone, tablet] = [await server.signIn(), await server.signIn()]
})

/**
 * Merges the phone's user into the tablet's. If both had a quick-play scan, returns the number of the pocket
 * that the older one has become.
 */
async function signInAsTabletUser(client = phone): Promise<string | null | undefined> {
  const tokens = { sourceToken: client.token, targetToken: tablet.token }
  return (await client.request(MergeProfiles, tokens)).merge_profiles!.target_user!.merged
}

async function scan(client: TestClient, count: number, is_demo = false): Promise<string> {
  nextBrickCount = count
  const { save_scan_draft } = await client.request(SaveScanDraft, {
    image: await createPhoto(),
    width,
    is_demo,
  })
  lastPhotoUrl = save_scan_draft!.scan!.media!.image_preview!.url!
  return save_scan_draft!.scan!.scan_id!
}

const saveDraft = async (client: TestClient, scan_type: 'CURRENT' | 'POM', scan_name?: string) =>
  (await client.request(UseScanDraft, { scan_type, scan_name })).use_scan_draft!.scan_id

async function nameOf(client: TestClient): Promise<string> {
  return ((await client.sendQuery('{ user { username } }')).data as { user: { username: string } }).user
    .username
}

/** Returns the number of bricks in the quick-play scan, and in each pocket by its name. */
async function readBricks(client: TestClient) {
  const { user_parts_data } = await client.request(UserPartsData, { width })
  const { user_scans_summary } = await client.request(PomScansSummary, { width })
  return [
    user_parts_data!.current_scan?.brick_count,
    Object.fromEntries(user_scans_summary!.map((pocket) => [pocket!.scan_name, pocket!.total_parts])),
  ]
}

test('two phones of one user can scan at the same time, and each saves its own photo', async () => {
  await signInAsTabletUser()
  const ids = [await scan(phone, 2), await scan(tablet, 3)]
  expect([await saveDraft(phone, 'POM', 'Phone'), await saveDraft(tablet, 'POM', 'Tablet')]).toEqual(ids)
  // The app repeats a request if the response was lost.
  expect(await saveDraft(phone, 'POM', 'Phone')).toBe(ids[0])
  expect(await readBricks(phone)).toEqual([undefined, { Phone: 2, Tablet: 3 }])

  const piles = [await scan(phone, 4)]
  const phonesPhoto = lastPhotoUrl
  piles.push(await scan(tablet, 5))
  expect([await saveDraft(phone, 'CURRENT'), await saveDraft(tablet, 'CURRENT')]).toEqual(piles)
  const both = { Phone: 2, Tablet: 3, 'Quick Play': 4 }
  expect(await readBricks(phone)).toEqual([5, both])
  // The phone's quick-play scan has become a pocket, which still has the phone's photo.
  const { user_parts_data } = await phone.request(UserPartsData, { width })
  const pocket = user_parts_data!.multiscan!.items!.find((item) => item!.brick_count === 4)
  expect(pocket!.media!.image_preview!.url).toBe(phonesPhoto)
})

test('a new quick-play scan replaces the one from the same phone, and turns the one from another phone into a pocket', async () => {
  await scan(phone, 2)
  await saveDraft(phone, 'CURRENT')
  await signInAsTabletUser()
  const startOver = async (client: TestClient, count: number, isDemo = false) => {
    await scan(client, count, isDemo)
    return (await client.request(UseScanDraft, { scan_type: 'CURRENT' })).use_scan_draft!.other_pile_pocket
  }
  expect(await startOver(phone, 3)).toBeNull()
  expect(await startOver(tablet, 4)).toBe(1)
  expect(await startOver(tablet, 5)).toBeNull()
  expect(await startOver(phone, 6)).toBe(2)
  const { user_scans_summary } = await phone.request(PomScansSummary, { width })
  expect(user_scans_summary!.map((pocket) => pocket!.total_parts)).toEqual([5, 3])
  // The demo photo doesn't cost the user their own scan.
  expect(await startOver(phone, 7, true)).toBe(3)
  expect(await startOver(phone, 8)).toBeNull()
})

test('a photo is still saved after its user has signed in, even if another phone scans meanwhile', async () => {
  const { accounts } = server.services
  const identity = { provider: 'google', subject: 'ann', email: '' } as const
  const otherPhone = new TestClient(
    server.url,
    accounts.signIn(identity, accounts.verifyToken(tablet.token)).token,
  )
  for (const isPending of [false, true]) {
    phone = await server.signIn()
    const next = new TestClient(
      server.url,
      accounts.signIn(identity, accounts.verifyToken(phone.token)).token,
    )
    const mergeUsers = () =>
      phone.request(MergeProfiles, { sourceToken: phone.token, targetToken: next.token })
    if (isPending) duringRecognition = mergeUsers
    const own = await scan(phone, 2)
    duringRecognition = async () => {}
    const others = await scan(otherPhone, 3)
    if (!isPending) await mergeUsers()
    expect([await saveDraft(phone, 'POM'), await saveDraft(otherPhone, 'POM')]).toEqual([own, others])
  }
})

test('a photo that was sent before signing in never replaces a newer one', async () => {
  let newer = ''
  duringRecognition = async () => {
    duringRecognition = async () => {}
    await signInAsTabletUser()
    newer = await scan(phone, 3)
  }
  await expect(scan(phone, 2)).rejects.toThrow('A newer photo')
  expect(await saveDraft(phone, 'POM')).toBe(newer)
})

test('signing in keeps the quick-play scans of both phones', async () => {
  for (const [client, count] of [
    [tablet, 2],
    [phone, 3],
  ] as const) {
    await scan(client, count)
    await saveDraft(client, 'CURRENT')
  }
  expect(await signInAsTabletUser()).toBe('1')
  expect(await readBricks(tablet)).toEqual([3, { 'Quick Play': 2 }])
  expect(await signInAsTabletUser()).toBeNull()

  // Signing in merges two users. If one of their quick-play scans shows the demo photo, it is deleted, even
  // if it is the newer one.
  const other = await server.signIn()
  await scan(other, 9, true)
  await saveDraft(other, 'CURRENT')
  expect(await signInAsTabletUser(other)).toBeNull()
  expect(await readBricks(tablet)).toEqual([3, { 'Quick Play': 2 }])
})

test('a user who signs in during the recognition of a photo still gets the scan', async () => {
  duringRecognition = () => signInAsTabletUser()
  const id = await scan(phone, 2)
  expect(await saveDraft(phone, 'CURRENT')).toBe(id)

  duringRecognition = () => tablet.request(DeleteAccount, {})
  await expect(scan(tablet, 2)).rejects.toThrow('NOT_FOUND')
})

test('a photo that is stored while its user signs in belongs to the new user, and to nobody if the account is deleted', async () => {
  const { pictures } = server.services
  const savePhoto = pictures.savePhoto.bind(pictures)
  const savePhotoSpy = vi.spyOn(pictures, 'savePhoto').mockImplementation(async (content) => {
    const path = await savePhoto(content)
    await signInAsTabletUser()
    return path
  })
  const image = await createPhoto()
  const options = { width, recreateAvatar: false, validateOnly: false }
  const { update_user_profile } = await phone.request(UpdateUserProfile, {
    ...options,
    profilePicture: image,
  })
  expect(update_user_profile!.user!.profile_picture).not.toBeNull()

  phone = await server.signIn()
  const puzzleId = world().albums[0]!.puzzles[0]!.id
  const solved = { puzzleId, width, image, progress: 'SOLVED' } as const
  const { update_puzzle_solution } = await phone.request(SavePuzzleSolution, solved)
  expect(update_puzzle_solution!.puzzle!.solution).toMatchObject({ progress: 'solved' })

  const photos = () => readdirSync(join(server.dataFolder, 'pictures/photos'))
  const before = photos()
  savePhotoSpy.mockImplementation(async (content) => {
    const path = await savePhoto(content)
    await phone.request(DeleteAccount, {})
    return path
  })
  await expect(phone.request(SavePuzzleSolution, solved)).rejects.toThrow('NOT_FOUND')
  expect(photos().filter((name) => !before.includes(name))).toEqual([])
  savePhotoSpy.mockRestore()
})

test('the commands in the guide give users their old account back, with everything they have made since', async () => {
  const guide = readFileSync(new URL('../../README.md', import.meta.url), 'utf8')
  const commands = [...guide.matchAll(/"(update \w+ set user_id.*)"/g)].map(([, sql]) => sql!)
  for (const [client, count] of [
    [tablet, 2],
    [phone, 3],
  ] as const) {
    await scan(client, count)
    await saveDraft(client, 'POM', `${count}`)
  }
  const { accounts } = server.services
  const signIn = ({ token }: TestClient) =>
    accounts.signIn({ provider: 'google', subject: 'moved', email: '' }, accounts.verifyToken(token))
  signIn(phone)
  const [oldName, newName] = await Promise.all([tablet, phone].map(nameOf))
  for (const sql of commands) server.services.db.exec(sql.replace('OLD', oldName!).replace('NEW', newName!))
  expect(await readBricks(phone)).toEqual([undefined, { 2: 2, 3: 3 }])
  expect(await nameOf(phone)).toBe(oldName)
  const laptop = new TestClient(server.url, signIn(await server.signIn()).token)
  expect(await nameOf(laptop)).toBe(oldName)
})

test('setting the clock back does not prevent new scans', async () => {
  clockOffsetMs = 1_800_000
  await scan(phone, 2)
  await saveDraft(phone, 'CURRENT')
  await scan(phone, 3)
  clockOffsetMs = 0
  const id = await scan(phone, 4)
  expect(await saveDraft(phone, 'CURRENT')).toBe(id)
  expect(await readBricks(phone)).toEqual([4, {}])
})
