import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { GetJsonConfig } from '../../../core/api/operations.generated'
import { ApiError } from '../../../core/api/api'
import type { LoadStatus } from '../../../core/models/load-status'
import { noUserParts, toPileInfo } from '../../../core/models/user-parts-info'
import { StateHolder } from '../../../core/state-holder'
import { RemoteConfigService } from '../../../core/settings/remote-config'
import { failOffline, testServices } from '../../../core/testing'
import { wait } from '../../../core/wait'
import { ScansSummaryBloc } from '../../pockets/scans-bloc'
import { CountDraftIdeas, CountDraftPuzzles, SaveScanDraft, UseScanDraft } from '../operations.generated'
import { ScanAnalytics } from './scan-analytics'
import type { ScanPhoto } from '../camera/scan-camera-bloc'
import type { DraftStore, ScanDraft } from './scan-draft'
import { ScanProgress } from './scan-progress'
import { ScannerBloc } from './scanner-bloc'
import { hasFailed, hasResults, isFinishingReveal, type ScannerMode } from './scanner-state'

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('matchMedia', () => ({ matches: false }))
  vi.stubGlobal('navigator', { userAgent: 'phone' })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const photo: ScanPhoto = {
  blob: new Blob(['pile']),
  isDemo: false,
  isFromFile: false,
  tilt: null,
}

/** Bricks in a grid, without overlaps. */
const parts = (count: number, part_num = '3001') =>
  Array.from({ length: count }, (_, index) => {
    const left = (index % 25) / 25
    const top = Math.floor(index / 25) / 25
    return { part_id: `${index}`, part_num, bbox: { left, top, right: left + 0.03, bottom: top + 0.03 } }
  })
const draftResponse = (count: number, scan_id = 'a') => ({
  save_scan_draft: { scan: { scan_id, media: { image_preview: { url: 'pile' } } }, parts: parts(count) },
})
/** Advances the clock by more time than any scan takes. */
const runToEnd = () => vi.advanceTimersByTimeAsync(30_000)

class FakeScans extends StateHolder<{ readonly status: LoadStatus; readonly nextScanNumber: number }> {
  pocketAdded(): void {}

  loaded(nextScanNumber: number): void {
    this.emit({ status: 'success', nextScanNumber })
  }
}

/** A store that several scanners can share, like the browser's cache. */
function draftStore(): DraftStore & { saved: Map<string, ScanDraft> } {
  const keyOf = ({ mode, isDemo }: Parameters<DraftStore['read']>[0]) => `${mode} ${isDemo}`
  const saved = new Map<string, ScanDraft>()
  return {
    saved,
    save: async (draft) => void saved.set(keyOf(draft.scan), structuredClone(draft)),
    read: async (kind) => saved.get(keyOf(kind)),
    delete: async (kind) => void saved.delete(keyOf(kind)),
  }
}

function openScanner({
  mode = 'single' as ScannerMode,
  stored = {} as Record<string, string>,
  drafts = draftStore(),
  scans = new FakeScans({ status: 'success', nextScanNumber: 4 }) as FakeScans | ScansSummaryBloc,
  storedPocketNumbers = [] as number[],
  userId = 'ann',
} = {}) {
  const { api, mockOperation, requestsOf, analytics, events, preferences, storedPreferences, tracked } =
    testServices(stored)
  mockOperation(GetJsonConfig, () => ({ json_config: null }))
  mockOperation(SaveScanDraft, () => draftResponse(12))
  mockOperation(CountDraftIdeas, () => ({ rbr_stavlin_snb: { totalCount: 15 } }))
  mockOperation(CountDraftPuzzles, () => ({ rbr_stavlin_puzzles_feed: { unsolved_count: 3 } }))
  mockOperation(UseScanDraft, () => ({ use_scan_draft: { scan_id: 'a' } }))
  const onPartsChanged = vi.fn()
  events.on('PartsChanged', onPartsChanged)
  const items = storedPocketNumbers.map((number) => ({ imageUrl: '', number }))
  const storedParts = { ...noUserParts, multiscan: { ...noUserParts.multiscan, items } }
  const services = {
    api,
    auth: { state: { userId } } as never,
    events,
    preferences,
    remoteConfig: new RemoteConfigService({} as never, preferences),
    scans: scans as never as ScansSummaryBloc,
    userParts: { state: { data: storedParts } } as never,
  }
  const scanner = new ScannerBloc(services, new ScanAnalytics(analytics, 'quick_play_workshop'), mode, drafts)
  const progress = new ScanProgress(scanner)
  const trackedEvents = () => tracked.map(([name]) => name)
  return {
    scanner,
    progress,
    drafts,
    mockOperation,
    requestsOf,
    storedPreferences,
    trackedEvents,
    events,
    onPartsChanged,
    services,
  }
}

describe('a scan', () => {
  it('searches the photo until the server responds, then counts parts, ideas and puzzles', async () => {
    const { scanner, progress, mockOperation, storedPreferences, onPartsChanged, requestsOf, events } =
      openScanner()
    mockOperation(UseScanDraft, () => ({ use_scan_draft: { scan_id: 'a', other_pile_pocket: 7 } }))
    const onPileMoved = vi.fn()
    events.on('PileMovedToPocket', onPileMoved)
    let respond = () => {}
    mockOperation(SaveScanDraft, () => new Promise((resolve) => (respond = () => resolve(draftResponse(12)))))
    void scanner.scanPhotoSubmitted(photo)
    const frames = new Set<string>()
    progress.subscribe(() => frames.add(progress.state.frame))
    await vi.advanceTimersByTimeAsync(9_000)
    expect([...frames]).toEqual(['square', 'strip', 'column'])
    expect(scanner.state).toMatchObject({ status: 'preparing', isRevealStarted: false })

    respond()
    await vi.advanceTimersByTimeAsync(4_000)
    expect(scanner.state).toMatchObject({ status: 'processing', isRevealStarted: false, ideasCount: 15 })
    await vi.advanceTimersByTimeAsync(800 + 10 * 30)
    expect(scanner.state.shownBoxes).toHaveLength(10)
    await runToEnd()
    expect(scanner.state).toMatchObject({ status: 'finish', partsCount: 12, ideasCount: 15, puzzlesCount: 3 })
    expect(scanner.state.shownBoxes).toEqual(scanner.state.partBoxes)

    const twice = Promise.all([scanner.scanFinishRequested(), scanner.scanFinishRequested()])
    expect(await twice).toEqual(['saved', 'outdated'])
    expect(requestsOf(UseScanDraft)).toEqual([{ scan_type: 'CURRENT', scan_id: 'a' }])
    const pile = toPileInfo(12, 'pile', { scanDate: null, isDemo: false })
    expect(onPartsChanged.mock.calls).toEqual([[{ source: 'single', pile }]])
    expect(onPileMoved).toHaveBeenCalledExactlyOnceWith({ pocket: 7 })
    expect(storedPreferences.get('scannerSentPartsCountKey')).toBe('12')
  })

  it('starts revealing parts at most 4.8 s after the response', async () => {
    for (const responseDelayMs of [100, 700, 1300, 2600, 3900]) {
      const { scanner, mockOperation } = openScanner()
      mockOperation(SaveScanDraft, () => wait(responseDelayMs).then(() => draftResponse(12)))
      void scanner.scanPhotoSubmitted(photo)
      await vi.advanceTimersByTimeAsync(responseDelayMs + 4_800)
      expect(scanner.state.partsCount).toBeGreaterThan(0)
    }
  })

  it('highlights ten parts at a time, each new one replacing an earlier one', async () => {
    const { scanner } = openScanner()
    const highlighted: number[][] = []
    scanner.subscribe(() => {
      const { shownBoxes, partBoxes } = scanner.state
      highlighted.push(shownBoxes.map((box) => partBoxes.indexOf(box)))
    })
    void scanner.scanPhotoSubmitted(photo)
    await runToEnd()
    expect(highlighted).toContainEqual([0, 10, 2, 3, 4, 5, 6, 7, 8, 9])
    expect(highlighted).toContainEqual([0, 10, 11, 3, 4, 5, 6, 7, 8, 9])
  })

  it.each([
    [250, 7_500],
    [500, 7_500],
    [1000, 7_000],
  ])('reveals %i parts in %i ms', async (count, duration) => {
    const { scanner, mockOperation } = openScanner()
    mockOperation(SaveScanDraft, () => draftResponse(count))
    void scanner.scanPhotoSubmitted(photo)
    while (!scanner.state.isRevealStarted) await vi.advanceTimersByTimeAsync(1)
    await vi.advanceTimersByTimeAsync(duration - 20)
    expect(scanner.state.isRevealFinished).toBe(false)
    await vi.advanceTimersByTimeAsync(40)
    expect(scanner.state.isRevealFinished).toBe(true)
  })

  it('without any parts ends immediately, with a warning', async () => {
    const { scanner, mockOperation, trackedEvents } = openScanner()
    mockOperation(SaveScanDraft, () => ({
      save_scan_draft: { scan: { scan_id: 'a' }, parts: parts(3, 'trash_bbox') },
    }))
    void scanner.scanPhotoSubmitted(photo)
    await runToEnd()
    expect(scanner.state).toMatchObject({ status: 'finish', partsCount: 0, needsWarning: true })
    expect(trackedEvents()).toContain('scanning_finished')
  })

  it('of the demo photo unlocks no puzzles', async () => {
    const { scanner, requestsOf, storedPreferences } = openScanner()
    void scanner.scanPhotoSubmitted({ ...photo, isDemo: true, isFromFile: true })
    await runToEnd()
    expect(scanner.state).toMatchObject({ status: 'finish', ideasCount: 15, puzzlesCount: 0 })
    expect(requestsOf(CountDraftPuzzles)).toEqual([])
    expect(storedPreferences.has('firstPuzzleScanDateKey')).toBe(false)
  })
})

it.each<[string, bricks: number, puzzles: number, isGood: boolean, canBeSaved: boolean]>([
  ['if its quality is good, even without ideas and puzzles', 12, 0, true, true],
  ['if there is a puzzle for them', 9, 1, false, true],
  ['not if its quality is bad and there is no puzzle for them', 9, 0, false, false],
])('a scan of a few bricks can be saved: %s', async (_, bricks, puzzles, isGood, canBeSaved) => {
  const { scanner, mockOperation } = openScanner()
  mockOperation(CountDraftIdeas, () => ({ rbr_stavlin_snb: { totalCount: 0 } }))
  mockOperation(CountDraftPuzzles, () => ({ rbr_stavlin_puzzles_feed: { unsolved_count: puzzles } }))
  mockOperation(SaveScanDraft, () => draftResponse(bricks))
  void scanner.scanPhotoSubmitted(photo)
  await runToEnd()
  expect([scanner.state.quality.isGood, hasResults(scanner.state)]).toEqual([isGood, canBeSaved])
})

it.each([
  ['while the frame passes over the photo', false],
  ['while parts are revealed', true],
])('a tap skips the animation %s', async (_when, isRevealStarted) => {
  const { scanner, progress, mockOperation } = openScanner()
  let respond = () => {}
  mockOperation(SaveScanDraft, () => new Promise((resolve) => (respond = () => resolve(draftResponse(250)))))
  void scanner.scanPhotoSubmitted(photo)
  await vi.advanceTimersByTimeAsync(700)
  progress.skip()
  expect(scanner.state.status, 'there is nothing to show yet').toBe('preparing')
  respond()
  do await vi.advanceTimersByTimeAsync(100)
  while (scanner.state.isRevealStarted !== isRevealStarted)
  progress.skip()
  await vi.advanceTimersByTimeAsync(60)
  expect(scanner.state).toMatchObject({ status: 'finish', partsCount: 250 })
  await runToEnd()
  expect(progress.state.frame).toBe('past')
})

it('shows how much of the photo has been uploaded', async () => {
  const { scanner, mockOperation } = openScanner()
  let reportProgress = (_percent: number | null) => {}
  mockOperation(SaveScanDraft, (_variables, options) => {
    reportProgress = options!.onUploadProgress!
    return new Promise(() => {})
  })
  void scanner.scanPhotoSubmitted(photo)
  await vi.advanceTimersByTimeAsync(100)
  reportProgress(42)
  expect(scanner.state.sentPercent).toBe(42)
  scanner.scanSessionReset()
  reportProgress(43)
  expect(scanner.state.sentPercent).toBe(null)
})

describe('a scanner that is opened again', () => {
  it('restores a finished scan until it is saved', async () => {
    const { drafts, ...first } = openScanner()
    void first.scanner.scanPhotoSubmitted(photo)
    await runToEnd()

    const { scanner, requestsOf } = openScanner({ drafts })
    expect(await scanner.draftRequested(false)).toBeInstanceOf(Blob)
    expect(scanner.state).toMatchObject({ status: 'finish', partsCount: 12, ideasCount: 15 })
    // The page is reloaded once more.
    const reopened = openScanner({ drafts })
    await reopened.scanner.draftRequested(false)
    expect(await reopened.scanner.scanFinishRequested()).toBe('saved')
    expect(requestsOf(SaveScanDraft)).toEqual([])
    expect(drafts.saved.size).toBe(0)
  })

  it('sends a photo again that had no response yet, for the same pocket', async () => {
    const { drafts, scanner: first, mockOperation } = openScanner({ mode: 'multiscan' })
    mockOperation(SaveScanDraft, () => new Promise(() => {}))
    first.pocketNumberChosen(7, 'Tiles')
    void first.scanPhotoSubmitted(photo)

    const { scanner, requestsOf } = openScanner({ mode: 'multiscan', drafts })
    expect(await scanner.draftRequested(false)).toBeInstanceOf(Blob)
    await runToEnd()
    const pocket = { needsPocketNumber: false, pocketNumber: 7, pocketName: 'Tiles' }
    expect(scanner.state).toMatchObject({ status: 'finish', partsCount: 12, ...pocket })
    expect(requestsOf(SaveScanDraft)).toHaveLength(1)
  })

  it('restores a photo that waits for the network, even if the user had left the scanner', async () => {
    const { drafts, scanner: first, mockOperation } = openScanner()
    mockOperation(SaveScanDraft, failOffline)
    await first.scanPhotoSubmitted(photo)
    // The photo is being sent again when the user leaves.
    mockOperation(SaveScanDraft, () => new Promise(() => {}))
    void first.scanRetried()
    first.close()
    const pocket = openScanner({ drafts, mode: 'multiscan' })
    expect(await pocket.scanner.draftRequested(false)).toBe(undefined)
    await pocket.scanner.scanPhotoSubmitted(photo)
    pocket.scanner.close()
    // This scanner is closed before it has read the draft.
    const closedScanner = openScanner({ drafts }).scanner
    const restoring = closedScanner.draftRequested(false)
    closedScanner.close()
    await restoring

    const { scanner } = openScanner({ drafts })
    expect(await scanner.draftRequested(false)).toBeInstanceOf(Blob)
    await runToEnd()
    expect(scanner.state).toMatchObject({ status: 'finish', partsCount: 12 })
  })

  it('restores a photo that has waited for the network if the server was too busy afterwards', async () => {
    const { drafts, scanner, mockOperation, events } = openScanner()
    mockOperation(SaveScanDraft, failOffline)
    await scanner.scanPhotoSubmitted(photo)
    // All phones of a class send their photos as soon as the network is back.
    mockOperation(SaveScanDraft, () => Promise.reject(new ApiError('', 'refused', 'TOO_BUSY')))
    events.send('ConnectionRestored', {})
    await runToEnd()
    scanner.close()
    expect(await openScanner({ drafts }).scanner.draftRequested(false)).toBeInstanceOf(Blob)
  })

  it('sends the photo of a finished scan again if another scan has replaced it on the server', async () => {
    const { drafts, ...first } = openScanner()
    void first.scanner.scanPhotoSubmitted(photo)
    await runToEnd()

    const { scanner, mockOperation, requestsOf, onPartsChanged } = openScanner({ drafts })
    await scanner.draftRequested(false)
    mockOperation(SaveScanDraft, () => draftResponse(12, 'b'))
    mockOperation(UseScanDraft, ({ scan_id }) => {
      if (scan_id === 'a') throw new ApiError('Gone', 'refused', 'NOT_FOUND')
      return { use_scan_draft: { scan_id } }
    })
    expect(await scanner.scanFinishRequested()).toBe('saved')
    expect(scanner.state).toMatchObject({ scanId: 'b', partsCount: 12 })
    expect([requestsOf(SaveScanDraft).length, onPartsChanged.mock.calls.length, drafts.saved.size]).toEqual([
      1, 1, 0,
    ])
  })

  it('restores a scan that could not be saved after the user had left', async () => {
    const { drafts, scanner, mockOperation } = openScanner()
    let failSaving = () => {}
    mockOperation(
      UseScanDraft,
      () => new Promise((_, reject) => (failSaving = () => reject(new ApiError('', 'offline')))),
    )
    void scanner.scanPhotoSubmitted(photo)
    await runToEnd()
    const isSaved = scanner.scanFinishRequested()
    scanner.close()
    failSaving()
    expect(await isSaved).toBe('failed')
    expect(await openScanner({ drafts }).scanner.draftRequested(false)).toBeInstanceOf(Blob)
  })

  it('lets the user scan the next pocket while the previous one is being saved', async () => {
    const { drafts, scanner, services, mockOperation } = openScanner({
      mode: 'multiscan',
      scans: new ScansSummaryBloc(testServices()),
    })
    const { scans } = services
    let respond = () => {}
    mockOperation(UseScanDraft, ({ scan_id }) =>
      new Promise<void>((resolve) => (respond = resolve)).then(() => ({ use_scan_draft: { scan_id } })),
    )
    scanner.pocketNumberChosen(7, '')
    void scanner.scanPhotoSubmitted(photo)
    await runToEnd()
    const saving = scanner.scanFinishRequested()
    scanner.close()

    const next = openScanner({ mode: 'multiscan', drafts, scans })
    const restored = next.scanner.draftRequested(false)
    await runToEnd()
    expect(await restored).toBe(undefined)
    expect(next.scanner.nextPocketNumber).toBe(8)
    next.mockOperation(SaveScanDraft, () => draftResponse(12, 'b'))
    void next.scanner.scanPhotoSubmitted(photo)
    await runToEnd()
    respond()
    await saving
    expect([...drafts.saved.values()].map(({ scan }) => scan.scanId)).toEqual(['b'])
  })

  it('does not replace a newer quick-play scan with one whose saving was delayed', async () => {
    const { drafts, scanner, mockOperation, requestsOf } = openScanner()
    let respond = () => {}
    mockOperation(
      UseScanDraft,
      () => new Promise((_, reject) => (respond = () => reject(new ApiError('', 'refused', 'NOT_FOUND')))),
    )
    void scanner.scanPhotoSubmitted(photo)
    await runToEnd()
    const saving = scanner.scanFinishRequested()
    scanner.close()
    const next = openScanner({ drafts })
    next.mockOperation(SaveScanDraft, () => draftResponse(12, 'b'))
    void next.scanner.scanPhotoSubmitted(photo)
    await runToEnd()
    expect(await next.scanner.scanFinishRequested()).toBe('saved')
    respond()
    expect(await saving).toBe('outdated')
    expect(requestsOf(SaveScanDraft)).toHaveLength(1)
  })

  it('restores a pocket that could not be saved, even after the next one was scanned', async () => {
    const { drafts, scanner, mockOperation } = openScanner({ mode: 'multiscan' })
    let fail = () => {}
    mockOperation(
      UseScanDraft,
      () => new Promise((_, reject) => (fail = () => reject(new ApiError('', 'offline')))),
    )
    void scanner.scanPhotoSubmitted(photo)
    await runToEnd()
    const saving = scanner.scanFinishRequested()
    scanner.close()
    const next = openScanner({ mode: 'multiscan', drafts })
    next.mockOperation(SaveScanDraft, () => draftResponse(12, 'b'))
    void next.scanner.scanPhotoSubmitted(photo)
    await runToEnd()
    fail()
    expect(await saving).toBe('failed')
    expect(await next.scanner.scanFinishRequested()).toBe('saved')
    next.scanner.close()
    const other = openScanner({ mode: 'multiscan', drafts, userId: 'bob' })
    expect(await other.scanner.draftRequested(false)).toBe(undefined)
    const last = openScanner({ mode: 'multiscan', drafts })
    expect(await last.scanner.draftRequested(false)).toBeInstanceOf(Blob)
    expect(last.scanner.state.scanId).toBe('a')
  })

  it('says so if the phone can not keep a photo that waits for the network', async () => {
    const save = () => Promise.reject(new Error('The storage is full'))
    const { scanner, mockOperation } = openScanner({ drafts: { ...draftStore(), save } })
    mockOperation(SaveScanDraft, failOffline)
    await scanner.scanPhotoSubmitted(photo)
    expect(scanner.state).toMatchObject({ isPhotoKept: true, isStorageBlocked: true })
  })

  it.each(['discarded', 'retaken'])('restores no photo that was %s', async (how) => {
    const { scanner, drafts, mockOperation } = openScanner()
    if (how === 'retaken') mockOperation(SaveScanDraft, failOffline)
    void scanner.scanPhotoSubmitted(photo)
    await runToEnd()
    if (how === 'retaken') scanner.scanSessionReset()
    scanner.close()
    const next = openScanner({ drafts })
    expect(await next.scanner.draftRequested(false)).toBe(undefined)
    expect(next.scanner.state.status).toBe('initial')
  })
})

describe('a late response', () => {
  it.each([SaveScanDraft, CountDraftIdeas, UseScanDraft])(
    'to $name does not change the next scan',
    async ({ name }) => {
      const { scanner, services, mockOperation } = openScanner()
      const { request } = services.api
      let respond = () => {}
      services.api.request = async (operation, ...rest) => {
        if (operation.name === name) await new Promise<void>((resolve) => (respond = resolve))
        return request(operation, ...rest)
      }
      void scanner.scanPhotoSubmitted(photo)
      await runToEnd()
      const isSaved = scanner.scanFinishRequested()

      services.api.request = request
      scanner.scanSessionReset()
      respond()
      await Promise.resolve()
      mockOperation(SaveScanDraft, () => wait(10).then(() => draftResponse(20, 'b')))
      void scanner.scanPhotoSubmitted(photo)
      expect(await isSaved).toBe('outdated')
      expect(scanner.state).toMatchObject({ finishStatus: 'initial', partsCount: 0, ideasCount: 0 })
      await runToEnd()
      expect(scanner.state).toMatchObject({ status: 'finish', scanId: 'b', partsCount: 20 })
    },
  )

  it('with the quality limits delays no scan', async () => {
    const { scanner } = openScanner()
    const slow = openScanner()
    slow.mockOperation(GetJsonConfig, () => new Promise(() => {}))
    for (const { scanner: openedScanner } of [{ scanner }, slow]) {
      void openedScanner.scanPhotoSubmitted(photo)
      await runToEnd()
      expect(openedScanner.state.status).toBe('finish')
    }
  })
})

describe('a failure', () => {
  it('to send the photo is retried once the server is back', async () => {
    const { scanner, mockOperation, events, progress, trackedEvents } = openScanner()
    mockOperation(SaveScanDraft, failOffline)
    void scanner.scanPhotoSubmitted(photo)
    await runToEnd()
    expect(hasFailed(scanner.state)).toBe(true)
    expect(progress.state.frame).toBe('full')
    expect(trackedEvents()).toContain('scanning_detection_error')

    mockOperation(SaveScanDraft, () => draftResponse(12))
    events.send('ConnectionRestored', {})
    await runToEnd()
    expect(scanner.state).toMatchObject({ status: 'finish', partsCount: 12 })
  })

  it('of the server to save the photo is an error, not a scan without parts', async () => {
    const { scanner, mockOperation } = openScanner()
    mockOperation(SaveScanDraft, () => ({ save_scan_draft: null }))
    void scanner.scanPhotoSubmitted(photo)
    await runToEnd()
    expect(scanner.state.status).toBe('error')
  })

  it('to count ideas keeps the parts, and a retry only counts again', async () => {
    const { scanner, mockOperation, requestsOf } = openScanner()
    mockOperation(CountDraftIdeas, () => Promise.reject(new ApiError('Broken', 'refused')))
    void scanner.scanPhotoSubmitted(photo)
    await runToEnd()
    expect(hasFailed(scanner.state)).toBe(true)
    expect(scanner.state).toMatchObject({ status: 'processing', partsCount: 12 })

    mockOperation(CountDraftIdeas, () => ({ rbr_stavlin_snb: { totalCount: 15 } }))
    const retried = scanner.scanRetried()
    expect(isFinishingReveal(scanner.state)).toBe(true)
    await retried
    expect(scanner.state).toMatchObject({ status: 'finish', partsCount: 12, ideasCount: 15 })
    expect(requestsOf(SaveScanDraft)).toHaveLength(1)
  })

  it('to save the scan lets the user try again, and shows what the server may have saved', async () => {
    const { scanner, mockOperation, events, onPartsChanged } = openScanner()
    mockOperation(UseScanDraft, failOffline)
    void scanner.scanPhotoSubmitted(photo)
    await runToEnd()
    expect(await scanner.scanFinishRequested()).toBe('failed')
    expect(scanner.state.finishStatus).toBe('error')
    expect(onPartsChanged).not.toHaveBeenCalled()
    events.send('ConnectionRestored', {})
    expect(onPartsChanged).toHaveBeenCalledOnce()
    mockOperation(UseScanDraft, () => ({ use_scan_draft: { scan_id: 'a' } }))
    expect(await scanner.scanFinishRequested()).toBe('saved')
  })
})

describe('a scan for a pocket', () => {
  it('suggests an unused number even if the pockets fail to load', () => {
    const scans = new FakeScans({ status: 'error', nextScanNumber: 1 })
    expect(openScanner({ scans, storedPocketNumbers: [5, 6] }).scanner.nextPocketNumber).toBe(7)
  })

  it('suggests another number for the next pocket, even if the pockets have not reloaded yet', async () => {
    const scans = new ScansSummaryBloc(testServices())
    const { scanner } = openScanner({ mode: 'multiscan', scans })
    scanner.pocketNumberChosen(7, '')
    void scanner.scanPhotoSubmitted(photo)
    await runToEnd()
    expect(await scanner.scanFinishRequested()).toBe('saved')
    expect(openScanner({ mode: 'multiscan', scans }).scanner.nextPocketNumber).toBe(8)
  })

  it('asks for the pocket first, counts no ideas and is saved in that pocket', async () => {
    const scans = new FakeScans({ status: 'initial', nextScanNumber: 1 })
    const { scanner, requestsOf, storedPreferences } = openScanner({ mode: 'multiscan', scans })
    void scanner.draftRequested(false)
    await vi.advanceTimersByTimeAsync(100)
    expect(scanner.state.needsPocketNumber).toBe(false)
    scans.loaded(4)
    await vi.advanceTimersByTimeAsync(0)
    expect(scanner.state.needsPocketNumber).toBe(true)
    expect(scanner.nextPocketNumber).toBe(4)
    scanner.pocketNumberChosen(7, 'Tiles')
    void scanner.scanPhotoSubmitted(photo)
    await runToEnd()
    expect(scanner.state).toMatchObject({ status: 'finish', needsPocketNumber: false, ideasCount: 0 })
    // Enough bricks for quick play, too few for a pocket.
    expect(scanner.state.quality).toMatchObject({ isGood: false, hasTooFewParts: true })

    expect(await scanner.scanFinishRequested()).toBe('saved')
    expect(requestsOf(UseScanDraft)).toEqual([
      { scan_type: 'POM', scan_id: 'a', scan_number: 7, scan_name: 'Tiles' },
    ])
    expect([requestsOf(CountDraftIdeas), requestsOf(CountDraftPuzzles)]).toEqual([[], []])
    expect(storedPreferences.has('scannerSentCapturesCountKey')).toBe(false)
  })
})
