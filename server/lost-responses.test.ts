import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { ApiClient } from '../src/core/api/client'
import { ResponseCache } from '../src/core/api/response-cache'
import { AuthBloc } from '../src/core/session/auth-bloc'
import { Session } from '../src/core/session/session'
import { testServices } from '../src/core/testing'
import { GetMediaFeed } from '../src/features/community/post/operations.generated'
import { AbuseReportService } from '../src/features/community/report/abuse-reports'
import { deleteIdea, reportIdea } from '../src/features/ideas/idea-page/api'
import { deleteCraft } from '../src/features/photo/delete-craft'
import { SaveUserCraft } from '../src/features/photo/operations.generated'
import { updateScan } from '../src/features/pile/api'
import { DeclareScansExport } from '../src/features/pockets/operations.generated'
import { ScansSummaryBloc } from '../src/features/pockets/scans-bloc'
import { acceptScansImport } from '../src/features/pockets/transfer/api'
import { UserProfileBloc } from '../src/features/profile/profile-bloc'
import { PuzzleLessons } from '../src/features/puzzles/lessons/puzzle-lessons'
import { SavePuzzleSolution } from '../src/features/puzzles/operations.generated'
import { PuzzleScreenBloc } from '../src/features/puzzles/play/puzzle-bloc'
import { SaveScanDraft, UseScanDraft } from '../src/features/scanner/operations.generated'
import { world } from './bricks/world'
import { createPhoto, fakeRecogniser, startTestServer, type TestServer } from './testing/test-server'
import { addDesign } from './topics/designs/design'

const width = 300
const pictureOptions = { width, recreateAvatar: false }

let server: TestServer
let services: ReturnType<typeof appServices>
let isNextLost = false

beforeAll(async () => {
  vi.stubGlobal('navigator', { language: 'en-US' })
  server = await startTestServer({ recogniser: fakeRecogniser(['3001']) })
  services = appServices()
})
afterAll(() => {
  vi.unstubAllGlobals()
  return server.close()
})

/** Services of an app that is connected to the test server. */
function appServices() {
  const services = testServices()
  const config = { ...services.config, server: server.url }
  const session = new Session(server.url, services.preferences)
  return {
    ...services,
    session,
    api: new ApiClient(config, session, new ResponseCache(services.preferences), losingFetch),
  }
}

/** Sends the request, but loses the response if `isNextLost` is set. */
async function losingFetch(...request: Parameters<typeof fetch>): Promise<Response> {
  const response = await fetch(...request)
  if (!isNextLost) return response
  isNextLost = false
  await response.text()
  throw new TypeError('Failed to fetch')
}

async function createPocket({ api } = services): Promise<string> {
  await api.request(SaveScanDraft, { image: await createPhoto(), width, is_demo: false })
  const { use_scan_draft } = await api.request(UseScanDraft, { scan_type: 'POM' })
  return use_scan_draft!.scan_id!
}

async function createPost(): Promise<string> {
  const idea = { buildable_id: [...world().ideas.keys()][0]!, image: await createPhoto() }
  const { save_pom_user_craft } = await services.api.request(SaveUserCraft, { ...idea, ...pictureOptions })
  return save_pom_user_craft!.craft!.id!
}

async function findPostOfOthers() {
  const feed = { limit: 15, config_name: 'pom_mediafeed_ordered', ...pictureOptions }
  const { media_feed } = await services.api.request(GetMediaFeed, feed)
  return media_feed!.edges.flatMap((post) => (post?.__typename === 'POMUserCraft' ? [post] : []))[0]!
}

function createIdea(author: string): string {
  const design = {
    title: 'Raft',
    genre: 'Ships',
    notes: '',
    partCount: 9,
    picture: 'ideas/toasty.webp',
  } as const
  return addDesign(server.services.db, { ...design, author }, new Date())!
}

async function loadProfile(): Promise<UserProfileBloc> {
  const profile = new UserProfileBloc(services)
  await profile.load()
  return profile
}

/** Each function prepares a change, and returns a function that carries it out. */
const changes: Record<string, () => Promise<() => Promise<unknown>>> = {
  'a pocket gets a label': async () => {
    const id = await createPocket()
    return () => updateScan(services.api, id, { scanName: 'Blue' })
  },
  'a pocket is deleted': async () => {
    const [id, scans] = [await createPocket(), new ScansSummaryBloc(services)]
    return () => scans.scanDeleteRequested(id)
  },
  'pockets are accepted': async () => {
    const sender = appServices()
    const scan_ids = [await createPocket(sender)]
    const { declare_scans_export } = await sender.api.request(DeclareScansExport, { scan_ids })
    return () => acceptScansImport(services.api, declare_scans_export!.export_id!)
  },
  'a photo is deleted': async () => {
    const id = await createPost()
    return () => deleteCraft(services, id)
  },
  'the photo of a solved puzzle is removed': async () => {
    const { id } = world().albums[0]!.puzzles[0]!
    const solution = { puzzleId: id, progress: 'SOLVED', image: await createPhoto(), width } as const
    await services.api.request(SavePuzzleSolution, solution)
    const game = new PuzzleScreenBloc(services, new PuzzleLessons(services), id)
    await game.load()
    return () => game.photoRemoved()
  },
  'an idea is deleted': async () => {
    const id = createIdea((await loadProfile()).state.user!.id)
    return () => deleteIdea(services, id)
  },
  'an idea is reported': async () => {
    const id = createIdea(world().people[0]!.id)
    return () => reportIdea(services, id, 'advertising')
  },
  'a photo is reported': async () => {
    const { id } = await findPostOfOthers()
    return () => new AbuseReportService(services).reportPost(id!, 'advertising')
  },
  'a user is blocked': async () => {
    const { author } = await findPostOfOthers()
    return () => new AbuseReportService(services).blockUser(author!.id!)
  },
  'the country changes': async () => {
    const profile = await loadProfile()
    return () => profile.updateCountry('PT')
  },
  'the profile picture is removed': async () => {
    const profile = await loadProfile()
    return () => profile.updatePicture(null)
  },
  'the account is deleted': async () => {
    const signInWindow = { open: async () => {}, onStorageChange: () => () => {} }
    const auth = new AuthBloc({ ...services, signInWindow })
    await auth.initUserRequested()
    return async () => {
      await auth.deleteAccountRequested()
      expect(auth.state.signOutStatus).toBe('success')
    }
  },
}

test.each(Object.entries(changes))('%s, although the response is lost', async (_name, prepare) => {
  const change = await prepare()
  isNextLost = true
  await change()
  expect(isNextLost).toBe(false)
})
