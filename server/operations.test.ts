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
  photo,
  fakeRecogniser,
  startTestServer,
  type TestClient,
  type TestServer,
} from './testing/test-server'

const width = 327
const recreateAvatar = false
const set = [...world().ideas.values()].find((idea) => idea.type === 'pom_set' && !idea.secret)!
const pieces = set.parts.flatMap(({ part, quantity }) => Array.from({ length: quantity }, () => part))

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
const newUser = ['profile_picture']

/** The last page shows the finished model and needs no parts. */
const lastPage = ['parts']

let server: TestServer
let client: TestClient
/** How far the server's clock is ahead, in milliseconds. */
let later = 0
const asked = new Set<string>()

beforeAll(async () => {
  const now = () => new Date(Date.now() + later)
  // As in production, the server accepts only the app's own operations.
  server = await startTestServer({ recogniser: fakeRecogniser(pieces), now }, undefined, false)
  client = await server.signIn()
})
afterAll(() => server.close())

async function ask<Answer, Variables>(
  operation: Operation<Answer, Variables>,
  variables: Variables,
  alsoEmpty: readonly string[] = [],
): Promise<Answer> {
  const answer = await client.request(operation, variables)
  asked.add(operation.name)
  expect(findGaps(answer, new Set([...mayBeEmpty, ...alsoEmpty])), operation.name).toEqual([])
  return answer
}

async function userOf(client: TestClient): Promise<{ readonly id: string }> {
  const { get_or_create_user } = await client.request(session.GetOrCreateUserProfileMinimal, {})
  return { id: get_or_create_user!.user!.id! }
}

/** Returns the paths of all empty fields. */
function findGaps(value: unknown, allowed: ReadonlySet<string>, path = ''): string[] {
  if (value === null || value === '' || (Array.isArray(value) && !value.length)) return [path]
  if (typeof value !== 'object') return []
  const gaps = Object.entries(value).flatMap(([name, field]) =>
    allowed.has(name) ? [] : findGaps(field, allowed, Array.isArray(value) ? `${path}[]` : `${path}.${name}`),
  )
  return [...new Set(gaps)]
}

test('a pile becomes a pocket and is edited', async () => {
  const image = await photo()
  await ask(scanner.SaveScanDraft, { image, width, is_demo: false })
  const used = await ask(scanner.UseScanDraft, { scan_type: 'POM', scan_name: 'Blue box' })
  const scanId = used.use_scan_draft!.scan_id!
  await ask(pile.PomUpdateScan, { scanId, scanName: 'Red box', verifiedPartCount: 3 })
  await ask(pockets.PomScansSummary, { width })
  const { scan_bboxes } = await ask(pile.PomBBoxByScan, { scanId, width })
  const [partId, strangeId] = scan_bboxes!.map((piece) => piece!.part_id!) as [string, string]
  const partNum = scan_bboxes![0]!.part_num!
  await ask(pile.PomBBoxByClass, { partNum, width })
  await ask(pile.PomUpdateParts, { scanId, width, parts: [{ part_id: partId, is_print: true }] })
  const change = { part_id: strangeId, part_num: 'Unknown' }
  await ask(pile.PomUpdateParts, { scanId, width, parts: [change] }, ['part'])
  const box = { left: 0.1, top: 0.1, right: 0.3, bottom: 0.3 }
  await ask(pile.PomAddPart, { scan_id: scanId, bbox: box, width })
  await ask(pile.PomDeletePart, { scanId, partId })

  await ask(catalogue.PomPartsSummary, { width }, ['part'])
  await ask(catalogue.PomSearchParts, { searchQuery: 'brick', first: 3000, width })
  await ask(catalogue.GetPomPartCatalog, { searchQuery: '' })
})

test('ideas are found, kept and built', async () => {
  await ask(scanner.SaveScanDraft, { image: await photo(), width, is_demo: true })
  await ask(scanner.CountDraftIdeas, {})
  await ask(scanner.CountDraftPuzzles, {})
  await ask(scanner.UseScanDraft, { scan_type: 'CURRENT' })
  const feed = { page_size: 16, cursor: '', match_threshold: 0.8, width, recreateAvatar }
  await ask(ideas.TogglePomFavorite, { id: set.id })
  await ask(instructions.TakenParts, { ids: [] }, ['taken_parts'])
  await ask(instructions.UpdatePomInstructionProgress, { id: set.id, pageNumber: 1 })
  const leftAt = new Date(Date.now() + later).toISOString()
  await ask(instructions.CatchUpInstructionProgress, { id: set.id, pageNumber: 1, leftAt })
  await ask(ideas.RbrStavlinSnB, { ...feed, data_source: 'CURRENT' })
  await ask(ideas.GetRbrStavlinFeedFilters, { matchThreshold: 0, width })
  await ask(ideaPage.GetPocketIdea, { itemId: set.id, width }, ['additional_images', 'child_buildables'])
  await ask(ideaPage.GetPocketInstructionPage, { itemId: set.id, first: 999, width }, lastPage)
  await ask(ideaPage.GetUserPartsForIdea, { buildable_id: set.id, data_source: 'CURRENT', width })
  const search = { query: set.title, cursor: '', pageSize: 21, width, setsOnly: true }
  await ask(ideasSearch.GetIdeasSearchCursorPockets, search)
})

test('sets are collected', async () => {
  await ask(ideaPage.UpdatePoMUserSetCount, { set_num: set.set!.number, set_count: 2 })
  await ask(partsSource.UserPartsData, { width })
  await ask(workshop.CountFinishableIdeas, {})
  await ask(pile.QuickPlayScan, { width })
  await ask(collection.GetUserInventory, { cursor: '', limit: 127, width })
  await ask(collection.GetCollectionFeed, { cursor: '', limit: 32, width })
  await ask(ideasSearch.GetCatalogThemesFast, { width })
  await ask(collection.GetCatalogTheme, { themeName: set.set!.theme, cursor: '', pageSize: 32, width })
})

test('photos are shown, liked and reported', async () => {
  const image = await photo()
  const { save_pom_user_craft } = await ask(
    photos.SaveUserCraft,
    {
      buildable_id: set.id,
      image,
      width,
      recreateAvatar,
    },
    newUser,
  )
  const { id: craft_id, author } = save_pom_user_craft!.craft!
  await ask(photos.CraftByBuildableId, { buildable_id: set.id, width, recreateAvatar }, newUser)
  await ask(communityPost.GetPublicUserCraft, { craft_id, width, recreateAvatar }, newUser)
  await ask(sharedPicture.GetPostPhoto, { craft_id })
  await ask(communityPost.GetAuthorPhotosCount, { userId: author!.id!, first: 9999 })
  await ask(profilePage.GetUserCrafts, { pageSize: 9999, cursor: '', width, recreateAvatar }, newUser)
  await ask(account.GetNewestPhotos, {})

  const feed = { limit: 15, config_name: 'pom_mediafeed_ordered', width, recreateAvatar }
  const { media_feed } = await ask(communityPost.GetMediaFeed, feed, newUser)
  const shown = media_feed!.edges.flatMap((post) => (post?.__typename === 'POMUserCraft' ? [post] : []))
  const other = shown.find(({ author }) => !author!.is_current_user)!
  const buildable_id = other.buildable.id!
  await ask(ideaPage.CraftsByBuildable, { buildable_id, first: 14, width, recreateAvatar }, newUser)
  const userId = other.author!.id!
  await ask(profilePage.GetPublicUserCrafts, { userId, limit: 16, cursor: '', width, recreateAvatar })
  await ask(community.ToggleCraftLike, { craft_id: other.id })
  await ask(community.GetAbuseTags, {})
  await ask(community.ReportCraftAbuse, { craft_id: other.id, report_reason: 'advertising' })
  const stranger = await userOf(await server.signIn())
  await ask(community.BlockUser, { user_id: stranger.id })
  await ask(photos.DeleteUserCraft, { craft_id })

  const { db, now } = server.services
  const design = {
    title: 'Raft',
    genre: 'Ships',
    notes: '',
    partCount: 9,
    picture: 'ideas/toasty.webp',
  } as const
  const submittedBy = (author: string) => ({ buildable_id: addDesign(db, { ...design, author }, now())! })
  await ask(ideaPage.DeleteIdea, submittedBy(author!.id!))
  const somebody = await userOf(await server.signIn())
  await ask(ideaPage.ReportIdea, { ...submittedBy(somebody.id), report_reason: 'advertising' })
})

test('people have a profile and follow each other', async () => {
  const countryCode = 'PT'
  const { get_or_create_user } = await ask(
    session.GetOrCreateUserProfile,
    { countryCode, recreateAvatar },
    newUser,
  )
  const userId = get_or_create_user!.user.id!
  await ask(session.GetOrCreateUserProfileMinimal, { countryCode })
  await ask(communityNews.GetUserUnviewedNotificationsCount, { countryCode })
  await ask(profile.UpdateUserProfile, { profilePicture: await photo(), recreateAvatar, validateOnly: false })
  await ask(notifications.UpdateRegistrationToken, { newToken: JSON.stringify({ device: randomUUID() }) })

  const fan = await server.signIn()
  const { save_pom_user_craft } = await client.request(photos.SaveUserCraft, {
    buildable_id: set.id,
    image: await photo(),
    width,
    recreateAvatar,
  })
  later += 61_000
  await fan.request(community.ToggleCraftLike, { craft_id: save_pom_user_craft!.craft!.id })
  await fan.request(community.ToggleFollowUser, { userId })
  await ask(communityNews.GetActivityFeed, { cursor: '0', limit: 16, width, recreateAvatar }, newUser)
  await ask(communityFollowLists.GetUserFollowers, { userId, limit: 16, cursor: '' }, newUser)
  await ask(communityNews.BulkNotifications, { recreateAvatar })

  const author = world().people[0]!
  await ask(profilePage.GetPublicUserProfile, { userId: '', username: author.username, recreateAvatar })
  await ask(community.ToggleFollowUser, { userId: author.id })
  await ask(communityFollowLists.GetUserFollowings, { userId, limit: 16, cursor: '' })
  await ask(communityLeaderboard.GetLeaderBoard, { pageSize: 50 })
  const designer = [...world().ideas.values()].find((idea) => idea.author && !idea.secret)!.author
  const designerId = world().people.find(({ username }) => username === designer)!.id
  await ask(profilePage.GetProfileCounts, { userId: designerId })
  await ask(profilePage.PublicUserMocs, { userId: designerId, first: 16, after: '', width })
})

test('puzzles are solved', async () => {
  const [puzzle] = world().decks[0]!.puzzles
  const id = puzzle!.id
  await ask(
    puzzles.SavePuzzleSolution,
    { puzzleId: id, progress: 'SOLVING', clientHints: '{"TITLE":{}}', width },
    ['media', ...lastPage],
  )
  await ask(puzzles.GetPuzzlesFeed, { dataSource: 'CURRENT', width }, ['used_hints', 'media'])
  await ask(puzzles.GetPuzzle, { id, width }, ['media', ...lastPage])
  await ask(puzzles.GetPuzzleOnboarding, { id })
  await ask(
    puzzles.SavePuzzleSolution,
    { puzzleId: id, progress: 'SOLVED', image: await photo(), width },
    lastPage,
  )
  await ask(puzzles.GetPuzzleCollection, { id, width }, ['media'])
  const user = await userOf(client)
  await ask(puzzles.GetPuzzleCollections, { first: 16, after: '', userId: user.id, width }, [
    'endCursor',
    'media',
  ])
  await ask(puzzles.ViewPuzzleSolutions, {})
})

test('scans change hands, accounts too', async () => {
  await client.request(scanner.SaveScanDraft, { image: await photo(), width, is_demo: false })
  const { use_scan_draft } = await client.request(scanner.UseScanDraft, { scan_type: 'POM' })
  const scan_ids = [use_scan_draft!.scan_id!]
  const offer = async () =>
    (await ask(pockets.DeclareScansExport, { scan_ids })).declare_scans_export!.export_id
  await ask(pockets.CancelScansExport, { export_id: await offer() })
  const export_id = await offer()
  await ask(pockets.GetPreviewID, { export_id })

  const sender = client
  client = await server.signIn()
  await ask(pockets.PreviewImportScans, { export_id, width })
  await ask(pockets.AcceptImport, { export_id })
  await ask(session.MergeProfiles, { sourceToken: sender.token, targetToken: client.token }, ['merged'])
  await ask(pockets.PomDeleteScan, { scanId: scan_ids[0]! })
  await ask(session.DeleteAccount, {})
})

test('the app asks what holds for it', async () => {
  for (const configName of ['bad_scan_config', 'vurorevizi_color_scheme', 'pom_survey_banner'])
    await ask(api.GetJsonConfig, { configName })
  await ask(settings.GetStavlinBlockStatus, { clientVersion: '1.0.0', buildNumber: 1 }, [
    'check_client_version',
  ])
  await ask(onboarding.SavePollResult, { poll_result: '{"first_answer":1}', source: 'FTUE_V1' })
})

test('no operation of the app was left out', () => {
  const files = readdirSync('src', { recursive: true, encoding: 'utf8' })
  const documents = files
    .filter((file) => file.endsWith('.graphql'))
    .flatMap((file) =>
      [...readFileSync(`src/${file}`, 'utf8').matchAll(/^(?:query|mutation) (\w+)/gm)].map(
        (found) => found[1]!,
      ),
    )
  expect(documents.length).toBeGreaterThanOrEqual(68)
  expect(documents.filter((name) => !asked.has(name))).toEqual([])
})
