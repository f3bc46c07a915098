import { randomUUID } from 'node:crypto'
import { readFileSync, readdirSync } from 'node:fs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Operation } from '../src/core/api/operation'
import * as api from '../src/core/api/operations.generated'
import * as notifications from '../src/core/notifications/operations.generated'
import * as session from '../src/core/session/operations.generated'
import * as settings from '../src/core/settings/operations.generated'
import * as account from '../src/features/account/operations.generated'
import * as catalogue from '../src/features/catalogue/operations.generated'
import * as collection from '../src/features/collection/operations.generated'
import * as community from '../src/features/community/operations.generated'
import * as communityNews from '../src/features/community/news/operations.generated'
import * as communityFollowLists from '../src/features/community/follow-lists/operations.generated'
import * as communityLeaderboard from '../src/features/community/leaderboard/operations.generated'
import * as communityPost from '../src/features/community/post/operations.generated'
import * as ideas from '../src/features/ideas/operations.generated'
import * as ideaPage from '../src/features/ideas/idea-page/operations.generated'
import * as ideasSearch from '../src/features/ideas/search/operations.generated'
import * as instructions from '../src/features/instructions/operations.generated'
import * as onboarding from '../src/features/onboarding/operations.generated'
import * as partsSource from '../src/features/parts-source/operations.generated'
import * as photos from '../src/features/photo/operations.generated'
import * as pile from '../src/features/pile/operations.generated'
import * as pockets from '../src/features/pockets/operations.generated'
import * as profile from '../src/features/profile/operations.generated'
import * as profilePage from '../src/features/profile/page/operations.generated'
import * as puzzles from '../src/features/puzzles/operations.generated'
import * as scanner from '../src/features/scanner/operations.generated'
import * as workshop from '../src/features/workshop/operations.generated'
import * as sharedPicture from '../src/features/share/picture/operations.generated'
import { world } from './bricks/world'
import { addDesign } from './topics/designs/design'
import {
  createPhoto,
  fakeRecogniser,
  startTestServer,
  type TestClient,
  type TestServer,
} from './testing/test-server'

const width = 327
const recreateAvatar = false
const set = [...world().ideas.values()].find((idea) => idea.type === 'pom_set' && !idea.secret)!
const partNumbers = set.parts.flatMap(({ part, quantity }) => Array.from({ length: quantity }, () => part))

/** Fields for which null or empty is a valid value. */
const mayBeEmpty = new Set([
  'other_pile_pocket',
  'validation',
  'export_id',
  'scan_name',
  'user_parts',
  'blocked_username',
])

/** Fields that are empty for new users. */
const emptyForNewUsers = ['profile_picture']

/** The last instruction page shows the finished model and needs no parts. */
const emptyOnLastPage = ['parts']

let server: TestServer
let client: TestClient
/** How far the server's clock is ahead of the real time. Increased to let time pass. */
let clockOffsetMs = 0
const testedOperations = new Set<string>()

beforeAll(async () => {
  const now = () => new Date(Date.now() + clockOffsetMs)
  // As in production, the server accepts only the app's own operations.
  server = await startTestServer({ recogniser: fakeRecogniser(partNumbers), now }, undefined, false)
  client = await server.signIn()
})
afterAll(() => server.close())

async function send<Data, Variables>(
  operation: Operation<Data, Variables>,
  variables: Variables,
  mayBeEmptyToo: readonly string[] = [],
): Promise<Data> {
  const data = await client.request(operation, variables)
  testedOperations.add(operation.name)
  expect(findEmptyFields(data, new Set([...mayBeEmpty, ...mayBeEmptyToo])), operation.name).toEqual([])
  return data
}

async function userOf(client: TestClient): Promise<{ readonly id: string }> {
  const { get_or_create_user } = await client.request(session.GetOrCreateUserProfileMinimal, {})
  return { id: get_or_create_user!.user!.id! }
}

/** Returns the paths of all empty fields. */
function findEmptyFields(value: unknown, allowed: ReadonlySet<string>, path = ''): string[] {
  if (value === null || value === '' || (Array.isArray(value) && !value.length)) return [path]
  if (typeof value !== 'object') return []
  const emptyFields = Object.entries(value).flatMap(([name, field]) =>
    allowed.has(name)
      ? []
      : findEmptyFields(field, allowed, Array.isArray(value) ? `${path}[]` : `${path}.${name}`),
  )
  return [...new Set(emptyFields)]
}

test('a pile becomes a pocket and is edited', async () => {
  const image = await createPhoto()
  await send(scanner.SaveScanDraft, { image, width, is_demo: false })
  const savedScan = await send(scanner.UseScanDraft, { scan_type: 'POM', scan_name: 'Blue box' })
  const scanId = savedScan.use_scan_draft!.scan_id!
  await send(pile.PomUpdateScan, { scanId, scanName: 'Red box', verifiedPartCount: 3 })
  await send(pockets.PomScansSummary, { width })
  const { scan_bboxes } = await send(pile.PomBBoxByScan, { scanId, width })
  const [partId, strangeId] = scan_bboxes!.map((brick) => brick!.part_id!) as [string, string]
  const partNum = scan_bboxes![0]!.part_num!
  await send(pile.PomBBoxByClass, { partNum, width })
  await send(pile.PomUpdateParts, { scanId, width, parts: [{ part_id: partId, is_print: true }] })
  const partChange = { part_id: strangeId, part_num: 'Unknown' }
  await send(pile.PomUpdateParts, { scanId, width, parts: [partChange] }, ['part'])
  const box = { left: 0.1, top: 0.1, right: 0.3, bottom: 0.3 }
  await send(pile.PomAddPart, { scan_id: scanId, bbox: box, width })
  await send(pile.PomDeletePart, { scanId, partId })

  await send(catalogue.PomPartsSummary, { width }, ['part'])
  await send(catalogue.PomSearchParts, { searchQuery: 'brick', first: 3000, width })
  await send(catalogue.GetPomPartCatalog, { searchQuery: '' })
})

test('ideas are found, saved and built', async () => {
  await send(scanner.SaveScanDraft, { image: await createPhoto(), width, is_demo: true })
  await send(scanner.CountDraftIdeas, {})
  await send(scanner.CountDraftPuzzles, {})
  await send(scanner.UseScanDraft, { scan_type: 'CURRENT' })
  const feed = { page_size: 16, cursor: '', match_threshold: 0.8, width, recreateAvatar }
  await send(ideas.TogglePomFavorite, { id: set.id })
  await send(instructions.TakenParts, { ids: [] }, ['taken_parts'])
  await send(instructions.UpdatePomInstructionProgress, { id: set.id, pageNumber: 1 })
  const leftAt = new Date(Date.now() + clockOffsetMs).toISOString()
  await send(instructions.CatchUpInstructionProgress, { id: set.id, pageNumber: 1, leftAt })
  await send(ideas.RbrStavlinSnB, { ...feed, data_source: 'CURRENT' })
  await send(ideas.GetRbrStavlinFeedFilters, { matchThreshold: 0, width })
  await send(ideaPage.GetPocketIdea, { itemId: set.id, width }, ['additional_images', 'child_buildables'])
  await send(ideaPage.GetPocketInstructionPage, { itemId: set.id, first: 999, width }, emptyOnLastPage)
  await send(ideaPage.GetUserPartsForIdea, { buildable_id: set.id, data_source: 'CURRENT', width })
  const search = { query: set.title, cursor: '', pageSize: 21, width, setsOnly: true }
  await send(ideasSearch.GetIdeasSearchCursorPockets, search)
})

test('sets are collected', async () => {
  await send(ideaPage.UpdatePoMUserSetCount, { set_num: set.set!.number, set_count: 2 })
  await send(partsSource.UserPartsData, { width })
  await send(workshop.CountFinishableIdeas, {})
  await send(pile.QuickPlayScan, { width })
  await send(collection.GetUserInventory, { cursor: '', limit: 127, width })
  await send(collection.GetCollectionFeed, { cursor: '', limit: 32, width })
  await send(ideasSearch.GetCatalogThemesFast, { width })
  await send(collection.GetCatalogTheme, { themeName: set.set!.theme, cursor: '', pageSize: 32, width })
})

test('photos are shown, liked and reported', async () => {
  const image = await createPhoto()
  const { save_pom_user_craft } = await send(
    photos.SaveUserCraft,
    {
      buildable_id: set.id,
      image,
      width,
      recreateAvatar,
    },
    emptyForNewUsers,
  )
  const { id: craft_id, author } = save_pom_user_craft!.craft!
  await send(photos.CraftByBuildableId, { buildable_id: set.id, width, recreateAvatar }, emptyForNewUsers)
  await send(communityPost.GetPublicUserCraft, { craft_id, width, recreateAvatar }, emptyForNewUsers)
  await send(sharedPicture.GetPostPhoto, { craft_id })
  await send(communityPost.GetAuthorPhotosCount, { userId: author!.id!, first: 9999 })
  await send(
    profilePage.GetUserCrafts,
    { pageSize: 9999, cursor: '', width, recreateAvatar },
    emptyForNewUsers,
  )
  await send(account.GetNewestPhotos, {})

  const feed = { limit: 15, config_name: 'pom_mediafeed_ordered', width, recreateAvatar }
  const { media_feed } = await send(communityPost.GetMediaFeed, feed, emptyForNewUsers)
  const posts = media_feed!.edges.flatMap((post) => (post?.__typename === 'POMUserCraft' ? [post] : []))
  const otherPost = posts.find(({ author }) => !author!.is_current_user)!
  const buildable_id = otherPost.buildable.id!
  await send(ideaPage.CraftsByBuildable, { buildable_id, first: 14, width, recreateAvatar }, emptyForNewUsers)
  const userId = otherPost.author!.id!
  await send(profilePage.GetPublicUserCrafts, { userId, limit: 16, cursor: '', width, recreateAvatar })
  await send(community.ToggleCraftLike, { craft_id: otherPost.id })
  await send(community.GetAbuseTags, {})
  await send(community.ReportCraftAbuse, { craft_id: otherPost.id, report_reason: 'advertising' })
  const stranger = await userOf(await server.signIn())
  await send(community.BlockUser, { user_id: stranger.id })
  await send(photos.DeleteUserCraft, { craft_id })

  const { db, now } = server.services
  const design = {
    title: 'Raft',
    genre: 'Ships',
    notes: '',
    partCount: 9,
    picture: 'ideas/toasty.webp',
  } as const
  const submittedBy = (author: string) => ({ buildable_id: addDesign(db, { ...design, author }, now())! })
  await send(ideaPage.DeleteIdea, submittedBy(author!.id!))
  const somebody = await userOf(await server.signIn())
  await send(ideaPage.ReportIdea, { ...submittedBy(somebody.id), report_reason: 'advertising' })
})

test('people have a profile and follow each other', async () => {
  const countryCode = 'PT'
  const { get_or_create_user } = await send(
    session.GetOrCreateUserProfile,
    { countryCode, recreateAvatar },
    emptyForNewUsers,
  )
  const userId = get_or_create_user!.user.id!
  await send(session.GetOrCreateUserProfileMinimal, { countryCode })
  await send(communityNews.GetUserUnviewedNotificationsCount, { countryCode })
  await send(profile.UpdateUserProfile, {
    profilePicture: await createPhoto(),
    recreateAvatar,
    validateOnly: false,
  })
  await send(notifications.UpdateRegistrationToken, { newToken: JSON.stringify({ device: randomUUID() }) })

  const follower = await server.signIn()
  const { save_pom_user_craft } = await client.request(photos.SaveUserCraft, {
    buildable_id: set.id,
    image: await createPhoto(),
    width,
    recreateAvatar,
  })
  clockOffsetMs += 61_000
  await follower.request(community.ToggleCraftLike, { craft_id: save_pom_user_craft!.craft!.id })
  await follower.request(community.ToggleFollowUser, { userId })
  await send(
    communityNews.GetActivityFeed,
    { cursor: '0', limit: 16, width, recreateAvatar },
    emptyForNewUsers,
  )
  await send(communityFollowLists.GetUserFollowers, { userId, limit: 16, cursor: '' }, emptyForNewUsers)
  await send(communityNews.BulkNotifications, { recreateAvatar })

  const author = world().people[0]!
  await send(profilePage.GetPublicUserProfile, { userId: '', username: author.username, recreateAvatar })
  await send(community.ToggleFollowUser, { userId: author.id })
  await send(communityFollowLists.GetUserFollowings, { userId, limit: 16, cursor: '' })
  await send(communityLeaderboard.GetLeaderBoard, { pageSize: 50 })
  const designer = [...world().ideas.values()].find((idea) => idea.author && !idea.secret)!.author
  const designerId = world().people.find(({ username }) => username === designer)!.id
  await send(profilePage.GetProfileCounts, { userId: designerId })
  await send(profilePage.PublicUserMocs, { userId: designerId, first: 16, after: '', width })
})

test('puzzles are solved', async () => {
  const [puzzle] = world().albums[0]!.puzzles
  const id = puzzle!.id
  await send(
    puzzles.SavePuzzleSolution,
    { puzzleId: id, progress: 'SOLVING', clientHints: '{"TITLE":{}}', width },
    ['media', ...emptyOnLastPage],
  )
  await send(puzzles.GetPuzzlesFeed, { dataSource: 'CURRENT', width }, ['used_hints', 'media'])
  await send(puzzles.GetPuzzle, { id, width }, ['media', ...emptyOnLastPage])
  await send(puzzles.GetPuzzleOnboarding, { id })
  await send(
    puzzles.SavePuzzleSolution,
    { puzzleId: id, progress: 'SOLVED', image: await createPhoto(), width },
    emptyOnLastPage,
  )
  await send(puzzles.GetPuzzleCollection, { id, width }, ['media'])
  const user = await userOf(client)
  await send(puzzles.GetPuzzleCollections, { first: 16, after: '', userId: user.id, width }, [
    'endCursor',
    'media',
  ])
  await send(puzzles.ViewPuzzleSolutions, {})
})

test('scans are transferred, and accounts are merged', async () => {
  await client.request(scanner.SaveScanDraft, { image: await createPhoto(), width, is_demo: false })
  const { use_scan_draft } = await client.request(scanner.UseScanDraft, { scan_type: 'POM' })
  const scan_ids = [use_scan_draft!.scan_id!]
  const offer = async () =>
    (await send(pockets.DeclareScansExport, { scan_ids })).declare_scans_export!.export_id
  await send(pockets.CancelScansExport, { export_id: await offer() })
  const export_id = await offer()
  await send(pockets.GetPreviewID, { export_id })

  const sender = client
  client = await server.signIn()
  await send(pockets.PreviewImportScans, { export_id, width })
  await send(pockets.AcceptImport, { export_id })
  await send(session.MergeProfiles, { sourceToken: sender.token, targetToken: client.token }, ['merged'])
  await send(pockets.PomDeleteScan, { scanId: scan_ids[0]! })
  await send(session.DeleteAccount, {})
})

test('the app loads its configuration', async () => {
  for (const configName of ['bad_scan_config', 'vurorevizi_color_scheme', 'pom_survey_banner'])
    await send(api.GetJsonConfig, { configName })
  await send(settings.GetStavlinBlockStatus, { clientVersion: '1.0.0', buildNumber: 1 }, [
    'check_client_version',
  ])
  await send(onboarding.SavePollResult, { poll_result: '{"first_answer":1}', source: 'FTUE_V1' })
})

test('all operations of the app were tested', () => {
  const files = readdirSync('src', { recursive: true, encoding: 'utf8' })
  const documents = files
    .filter((file) => file.endsWith('.graphql'))
    .flatMap((file) =>
      [...readFileSync(`src/${file}`, 'utf8').matchAll(/^(?:query|mutation) (\w+)/gm)].map(
        (match) => match[1]!,
      ),
    )
  expect(documents.length).toBeGreaterThanOrEqual(68)
  expect(documents.filter((name) => !testedOperations.has(name))).toEqual([])
})
