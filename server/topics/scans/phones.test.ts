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
  photo,
  fakeRecogniser,
  startTestServer,
  type TestServer,
} from '../../testing/test-server'

const width = 327

let server: TestServer
/** How many bricks lie in the next photo. */
let bricks = 0
/** The address of the last one. */
let scannedPhoto = ''
let whileLooking: () => Promise<unknown> = async () => {}
let clock = 0
beforeAll(async () => {
  const recognise = async (content: Buffer) => {
    const found = await fakeRecogniser(Array.from({ length: bricks }, () => '3001')).recognise(content)
    await whileLooking()
    return found
  }
  server = await startTestServer({
    recogniser: { ...fakeRecogniser([]), recognise },
    now: () => new Date(Date.now() + clock),
  })
})
afterAll(() => server.close())

let phone: TestClient
let tablet: TestClient
beforeEach(async () => {
  whileLooking = async () => {}
  ;[phone, tablet] = [await server.signIn(), await server.signIn()]
})

/** The phone goes on as the user of the tablet. Gives the pocket that a pile has become. */
async function signIn(client = phone): Promise<string | null | undefined> {
  const tokens = { sourceToken: client.token, targetToken: tablet.token }
  return (await client.request(MergeProfiles, tokens)).merge_profiles!.target_user!.merged
}

async function scan(client: TestClient, count: number, is_demo = false): Promise<string> {
  bricks = count
  const { save_scan_draft } = await client.request(SaveScanDraft, { image: await photo(), width, is_demo })
  scannedPhoto = save_scan_draft!.scan!.media!.image_preview!.url!
  return save_scan_draft!.scan!.scan_id!
}

const keep = async (client: TestClient, scan_type: 'CURRENT' | 'POM', scan_name?: string) =>
  (await client.request(UseScanDraft, { scan_type, scan_name })).use_scan_draft!.scan_id

async function nameOf(client: TestClient): Promise<string> {
  return ((await client.sendQuery('{ user { username } }')).data as { user: { username: string } }).user
    .username
}

/** The bricks of the quick-play pile, and those of the pockets by their names. */
async function owned(client: TestClient) {
  const { user_parts_data } = await client.request(UserPartsData, { width })
  const { user_scans_summary } = await client.request(PomScansSummary, { width })
  return [
    user_parts_data!.current_scan?.brick_count,
    Object.fromEntries(user_scans_summary!.map((pocket) => [pocket!.scan_name, pocket!.total_parts])),
  ]
}

test('two phones of one user that scan at the same time each keep their own', async () => {
  await signIn()
  const ids = [await scan(phone, 2), await scan(tablet, 3)]
  expect([await keep(phone, 'POM', 'Phone'), await keep(tablet, 'POM', 'Tablet')]).toEqual(ids)
  // Its answer was lost.
  expect(await keep(phone, 'POM', 'Phone')).toBe(ids[0])
  expect(await owned(phone)).toEqual([undefined, { Phone: 2, Tablet: 3 }])

  const piles = [await scan(phone, 4)]
  const phonesPhoto = scannedPhoto
  piles.push(await scan(tablet, 5))
  expect([await keep(phone, 'CURRENT'), await keep(tablet, 'CURRENT')]).toEqual(piles)
  const both = { Phone: 2, Tablet: 3, 'Quick Play': 4 }
  expect(await owned(phone)).toEqual([5, both])
  // By its photo the phone finds the pocket that its pile has become.
  const { user_parts_data } = await phone.request(UserPartsData, { width })
  const pocket = user_parts_data!.multiscan!.items!.find((item) => item!.brick_count === 4)
  expect(pocket!.media!.image_preview!.url).toBe(phonesPhoto)
})

test('only the own pile of a phone gives way to the next; what another phone has scanned becomes a pocket', async () => {
  await scan(phone, 2)
  await keep(phone, 'CURRENT')
  await signIn()
  const startOver = async (client: TestClient, count: number) => {
    await scan(client, count)
    return (await client.request(UseScanDraft, { scan_type: 'CURRENT' })).use_scan_draft!.other_pile_pocket
  }
  expect(await startOver(phone, 3)).toBeNull()
  expect(await startOver(tablet, 4)).toBe(1)
  expect(await startOver(tablet, 5)).toBeNull()
  expect(await startOver(phone, 6)).toBe(2)
  const { user_scans_summary } = await phone.request(PomScansSummary, { width })
  expect(user_scans_summary!.map((pocket) => pocket!.total_parts)).toEqual([5, 3])
})

test('whoever signs in between photo and keeping keeps their own, whatever another phone scans meanwhile', async () => {
  const { accounts } = server.services
  const somebody = { provider: 'google', subject: 'ann', email: '' } as const
  const home = new TestClient(server.url, accounts.signIn(somebody, accounts.verifyToken(tablet.token)).token)
  for (const isOnItsWay of [false, true]) {
    phone = await server.signIn()
    const next = new TestClient(
      server.url,
      accounts.signIn(somebody, accounts.verifyToken(phone.token)).token,
    )
    const goOn = () => phone.request(MergeProfiles, { sourceToken: phone.token, targetToken: next.token })
    if (isOnItsWay) whileLooking = goOn
    const own = await scan(phone, 2)
    whileLooking = async () => {}
    const others = await scan(home, 3)
    if (!isOnItsWay) await goOn()
    expect([await keep(phone, 'POM'), await keep(home, 'POM')]).toEqual([own, others])
  }
})

test('a photo from before somebody signed in never takes the place of a newer one', async () => {
  let newer = ''
  whileLooking = async () => {
    whileLooking = async () => {}
    await signIn()
    newer = await scan(phone, 3)
  }
  await expect(scan(phone, 2)).rejects.toThrow('A newer photo')
  expect(await keep(phone, 'POM')).toBe(newer)
})

test('signing in on a phone with a pile of its own keeps both piles', async () => {
  for (const [client, count] of [
    [tablet, 2],
    [phone, 3],
  ] as const) {
    await scan(client, count)
    await keep(client, 'CURRENT')
  }
  expect(await signIn()).toBe('1')
  expect(await owned(tablet)).toEqual([3, { 'Quick Play': 2 }])
  expect(await signIn()).toBeNull()

  // A demo pile is nobody's own, however new.
  const other = await server.signIn()
  await scan(other, 9, true)
  await keep(other, 'CURRENT')
  expect(await signIn(other)).toBeNull()
  expect(await owned(tablet)).toEqual([3, { 'Quick Play': 2 }])
})

test('whoever signs in while a photo is on its way finds its scan', async () => {
  whileLooking = () => signIn()
  const id = await scan(phone, 2)
  expect(await keep(phone, 'CURRENT')).toBe(id)

  whileLooking = () => tablet.request(DeleteAccount, {})
  await expect(scan(tablet, 2)).rejects.toThrow('NOT_FOUND')
})

test('whoever signs in while a photo is kept is answered as who they are now; whose account goes leaves none', async () => {
  const { pictures } = server.services
  const savePhoto = pictures.savePhoto.bind(pictures)
  const kept = vi.spyOn(pictures, 'savePhoto').mockImplementation(async (content) => {
    const path = await savePhoto(content)
    await signIn()
    return path
  })
  const image = await photo()
  const look = { width, recreateAvatar: false, validateOnly: false }
  const { update_user_profile } = await phone.request(UpdateUserProfile, { ...look, profilePicture: image })
  expect(update_user_profile!.user!.profile_picture).not.toBeNull()

  phone = await server.signIn()
  const puzzleId = world().decks[0]!.puzzles[0]!.id
  const solved = { puzzleId, width, image, progress: 'SOLVED' } as const
  const { update_puzzle_solution } = await phone.request(SavePuzzleSolution, solved)
  expect(update_puzzle_solution!.puzzle!.solution).toMatchObject({ progress: 'solved' })

  const photos = () => readdirSync(join(server.dataFolder, 'pictures/photos'))
  const before = photos()
  kept.mockImplementation(async (content) => {
    const path = await savePhoto(content)
    await phone.request(DeleteAccount, {})
    return path
  })
  await expect(phone.request(SavePuzzleSolution, solved)).rejects.toThrow('NOT_FOUND')
  expect(photos().filter((name) => !before.includes(name))).toEqual([])
  kept.mockRestore()
})

test('the guide leads somebody back to what they had, and they keep what they have made since', async () => {
  const guide = readFileSync(new URL('../../README.md', import.meta.url), 'utf8')
  const commands = [...guide.matchAll(/"(update \w+ set user_id.*)"/g)].map(([, sql]) => sql!)
  for (const [client, count] of [
    [tablet, 2],
    [phone, 3],
  ] as const) {
    await scan(client, count)
    await keep(client, 'POM', `${count}`)
  }
  const [before, since] = await Promise.all([tablet, phone].map(nameOf))
  for (const sql of commands) server.services.db.exec(sql.replace('OLD', before!).replace('NEW', since!))
  expect(await owned(phone)).toEqual([undefined, { 2: 2, 3: 3 }])
  expect(await nameOf(phone)).toBe(before)
})

test('a clock that is set back keeps nobody from scanning', async () => {
  clock = 1_800_000
  await scan(phone, 2)
  await keep(phone, 'CURRENT')
  await scan(phone, 3)
  clock = 0
  const id = await scan(phone, 4)
  expect(await keep(phone, 'CURRENT')).toBe(id)
  expect(await owned(phone)).toEqual([4, {}])
})
