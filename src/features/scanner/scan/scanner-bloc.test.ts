import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { GetJsonConfig } from '../../../core/api/operations.generated'
import { ApiError } from '../../../core/api/api'
import type { LoadStatus } from '../../../core/models/load-status'
import { toPileInfo } from '../../../core/models/user-parts-info'
import { StateHolder } from '../../../core/state-holder'
import { RemoteConfigService } from '../../../core/settings/remote-config'
import { failOffline, testServices } from '../../../core/testing'
import { wait } from '../../../core/wait'
import type { ScansSummaryBloc } from '../../pockets/scans-bloc'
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

/** Side by side, row after row. */
const parts = (count: number, part_num = '3001') =>
  Array.from({ length: count }, (_, index) => {
    const left = (index % 25) / 25
    const top = Math.floor(index / 25) / 25
    return { part_id: `${index}`, part_num, bbox: { left, top, right: left + 0.03, bottom: top + 0.03 } }
  })
const draft = (count: number, scan_id = 'a') => ({
  save_scan_draft: { scan: { scan_id, media: { image_preview: { url: 'pile' } } }, parts: parts(count) },
})
/** Longer than any scan takes. */
const toEnd = () => vi.advanceTimersByTimeAsync(30_000)

class Scans extends StateHolder<{ readonly status: LoadStatus; readonly nextScanNumber: number }> {
  loaded(nextScanNumber: number): void {
    this.emit({ status: 'success', nextScanNumber })
  }
}

/** A browser's memory, which outlives the page. */
function draftStore(): DraftStore & { kept: Map<string, ScanDraft> } {
  const nameOf = ({ mode, isDemo }: Parameters<DraftStore['read']>[0]) => `${mode} ${isDemo}`
  const kept = new Map<string, ScanDraft>()
  return {
    kept,
    save: async (draft) => void kept.set(nameOf(draft.scan), structuredClone(draft)),
    read: async (kind) => kept.get(nameOf(kind)),
    delete: async (kind) => void kept.delete(nameOf(kind)),
  }
}

function openScanner({
  mode = 'single' as ScannerMode,
  stored = {} as Record<string, string>,
  drafts = draftStore(),
  scans = new Scans({ status: 'success', nextScanNumber: 4 }),
} = {}) {
  const { api, mockOperation, requestsOf, analytics, events, preferences, kept, tracked } =
    testServices(stored)
  mockOperation(GetJsonConfig, () => ({ json_config: null }))
  mockOperation(SaveScanDraft, () => draft(12))
  mockOperation(CountDraftIdeas, () => ({ rbr_stavlin_snb: { totalCount: 15 } }))
  mockOperation(CountDraftPuzzles, () => ({ rbr_stavlin_puzzles_feed: { unsolved_count: 3 } }))
  mockOperation(UseScanDraft, () => ({ use_scan_draft: { scan_id: 'a' } }))
  const changed = vi.fn()
  events.on('PartsChanged', changed)
  const services = {
    api,
    events,
    preferences,
    remoteConfig: new RemoteConfigService({} as never, preferences),
    scans: scans as never as ScansSummaryBloc,
  }
  const scanner = new ScannerBloc(services, new ScanAnalytics(analytics, 'quick_play_workshop'), mode, drafts)
  const progress = new ScanProgress(scanner)
  const reported = () => tracked.map(([name]) => name)
  return {
    scanner,
    progress,
    drafts,
    answer: mockOperation,
    asked: requestsOf,
    kept,
    reported,
    events,
    changed,
    services,
  }
}

describe('a scan', () => {
  it('searches the photo until there is an answer, then counts parts and what they make', async () => {
    const { scanner, progress, answer, kept, changed, asked, events } = openScanner()
    answer(UseScanDraft, () => ({ use_scan_draft: { scan_id: 'a', other_pile_pocket: 7 } }))
    const pileMoved = vi.fn()
    events.on('PileMovedToPocket', pileMoved)
    let found = () => {}
    answer(SaveScanDraft, () => new Promise((resolve) => (found = () => resolve(draft(12)))))
    void scanner.scanPhotoSubmitted(photo)
    const frames = new Set<string>()
    progress.subscribe(() => frames.add(progress.state.frame))
    await vi.advanceTimersByTimeAsync(9_000)
    expect([...frames]).toEqual(['square', 'strip', 'column'])
    expect(scanner.state).toMatchObject({ status: 'preparing', isRevealStarted: false })

    found()
    await vi.advanceTimersByTimeAsync(4_000)
    expect(scanner.state).toMatchObject({ status: 'processing', isRevealStarted: false, ideasCount: 15 })
    await vi.advanceTimersByTimeAsync(800 + 10 * 30)
    expect(scanner.state.shownBoxes).toHaveLength(10)
    await toEnd()
    expect(scanner.state).toMatchObject({ status: 'finish', partsCount: 12, ideasCount: 15, puzzlesCount: 3 })
    expect(scanner.state.shownBoxes).toEqual(scanner.state.partBoxes)

    const twice = Promise.all([scanner.scanFinishRequested(), scanner.scanFinishRequested()])
    expect(await twice).toEqual([true, false])
    expect(asked(UseScanDraft)).toEqual([{ scan_type: 'CURRENT', scan_id: 'a' }])
    const pile = toPileInfo(12, 'pile', { scanDate: null, isDemo: false })
    expect(changed.mock.calls).toEqual([[{ source: 'single', pile }]])
    expect(pileMoved).toHaveBeenCalledExactlyOnceWith({ pocket: 7 })
    expect(kept.get('scannerSentPartsCountKey')).toBe('12')
  })

  it('starts the reveal at most 4.8 s after the answer', async () => {
    for (const recognising of [100, 700, 1300, 2600, 3900]) {
      const { scanner, answer } = openScanner()
      answer(SaveScanDraft, () => wait(recognising).then(() => draft(12)))
      void scanner.scanPhotoSubmitted(photo)
      await vi.advanceTimersByTimeAsync(recognising + 4_800)
      expect(scanner.state.partsCount).toBeGreaterThan(0)
    }
  })

  it('lights up the latest ten parts, each in the place of the oldest', async () => {
    const { scanner } = openScanner()
    const seen: number[][] = []
    scanner.subscribe(() => {
      const { shownBoxes, partBoxes } = scanner.state
      seen.push(shownBoxes.map((box) => partBoxes.indexOf(box)))
    })
    void scanner.scanPhotoSubmitted(photo)
    await toEnd()
    expect(seen).toContainEqual([0, 10, 2, 3, 4, 5, 6, 7, 8, 9])
    expect(seen).toContainEqual([0, 10, 11, 3, 4, 5, 6, 7, 8, 9])
  })

  it.each([
    [250, 7_500],
    [500, 7_500],
    [1000, 7_000],
  ])('reveals %i parts in %i ms', async (count, duration) => {
    const { scanner, answer } = openScanner()
    answer(SaveScanDraft, () => draft(count))
    void scanner.scanPhotoSubmitted(photo)
    while (!scanner.state.isRevealStarted) await vi.advanceTimersByTimeAsync(1)
    await vi.advanceTimersByTimeAsync(duration - 20)
    expect(scanner.state.isRevealFinished).toBe(false)
    await vi.advanceTimersByTimeAsync(40)
    expect(scanner.state.isRevealFinished).toBe(true)
  })

  it('without any part is over at once, with a warning', async () => {
    const { scanner, answer, reported } = openScanner()
    answer(SaveScanDraft, () => ({
      save_scan_draft: { scan: { scan_id: 'a' }, parts: parts(3, 'trash_bbox') },
    }))
    void scanner.scanPhotoSubmitted(photo)
    await toEnd()
    expect(scanner.state).toMatchObject({ status: 'finish', partsCount: 0, needsWarning: true })
    expect(reported()).toContain('scanning_finished')
  })

  it('of the demo photo unlocks no puzzles', async () => {
    const { scanner, asked, kept } = openScanner()
    void scanner.scanPhotoSubmitted({ ...photo, isDemo: true, isFromFile: true })
    await toEnd()
    expect(scanner.state).toMatchObject({ status: 'finish', ideasCount: 15, puzzlesCount: 0 })
    expect(asked(CountDraftPuzzles)).toEqual([])
    expect(kept.has('firstPuzzleScanDateKey')).toBe(false)
  })
})

it.each<[string, bricks: number, puzzles: number, isGood: boolean, canBeKept: boolean]>([
  ['when it is good, also when nothing can be built of them alone', 12, 0, true, true],
  ['when they hold a puzzle', 9, 1, false, true],
  ['not otherwise', 9, 0, false, false],
])('a scan of a few bricks can be kept: %s', async (_, bricks, puzzles, isGood, canBeKept) => {
  const { scanner, answer } = openScanner()
  answer(CountDraftIdeas, () => ({ rbr_stavlin_snb: { totalCount: 0 } }))
  answer(CountDraftPuzzles, () => ({ rbr_stavlin_puzzles_feed: { unsolved_count: puzzles } }))
  answer(SaveScanDraft, () => draft(bricks))
  void scanner.scanPhotoSubmitted(photo)
  await toEnd()
  expect([scanner.state.quality.isGood, hasResults(scanner.state)]).toEqual([isGood, canBeKept])
})

it.each([
  ['while the frame gathers in what was found', false],
  ['while parts light up', true],
])('goes to the end of the show for those who tap %s', async (_when, isRevealStarted) => {
  const { scanner, progress, answer } = openScanner()
  let found = () => {}
  answer(SaveScanDraft, () => new Promise((resolve) => (found = () => resolve(draft(250)))))
  void scanner.scanPhotoSubmitted(photo)
  await vi.advanceTimersByTimeAsync(700)
  progress.skip()
  expect(scanner.state.status, 'there is nothing to show yet').toBe('preparing')
  found()
  do await vi.advanceTimersByTimeAsync(100)
  while (scanner.state.isRevealStarted !== isRevealStarted)
  progress.skip()
  await vi.advanceTimersByTimeAsync(60)
  expect(scanner.state).toMatchObject({ status: 'finish', partsCount: 250 })
  await toEnd()
  expect(progress.state.frame).toBe('past')
})

it('on its way over a slow network tells how far it is', async () => {
  const { scanner, answer } = openScanner()
  let tell = (_percent: number | null) => {}
  answer(SaveScanDraft, (_variables, options) => {
    tell = options!.onUploadProgress!
    return new Promise(() => {})
  })
  void scanner.scanPhotoSubmitted(photo)
  await vi.advanceTimersByTimeAsync(100)
  tell(42)
  expect(scanner.state.sentPercent).toBe(42)
  scanner.scanSessionReset()
  tell(43)
  expect(scanner.state.sentPercent).toBe(null)
})

describe('a page that is lost', () => {
  it('costs no finished scan until it is kept', async () => {
    const { drafts, ...first } = openScanner()
    void first.scanner.scanPhotoSubmitted(photo)
    await toEnd()

    const { scanner, asked } = openScanner({ drafts })
    expect(await scanner.draftRequested(false)).toBeInstanceOf(Blob)
    expect(scanner.state).toMatchObject({ status: 'finish', partsCount: 12, ideasCount: 15 })
    // Lost once more.
    const again = openScanner({ drafts })
    await again.scanner.draftRequested(false)
    expect(await again.scanner.scanFinishRequested()).toBe(true)
    expect(asked(SaveScanDraft)).toEqual([])
    expect(drafts.kept.size).toBe(0)
  })

  it('sends a photo again that had no answer yet, for the same pocket', async () => {
    const { drafts, scanner: first, answer } = openScanner({ mode: 'multiscan' })
    answer(SaveScanDraft, () => new Promise(() => {}))
    first.pocketNumberChosen(7, 'Tiles')
    void first.scanPhotoSubmitted(photo)

    const { scanner, asked } = openScanner({ mode: 'multiscan', drafts })
    expect(await scanner.draftRequested(false)).toBeInstanceOf(Blob)
    await toEnd()
    const pocket = { needsPocketNumber: false, pocketNumber: 7, pocketName: 'Tiles' }
    expect(scanner.state).toMatchObject({ status: 'finish', partsCount: 12, ...pocket })
    expect(asked(SaveScanDraft)).toHaveLength(1)
  })

  it('keeps a photo that waits for the network, also from those who leave the scanner', async () => {
    const { drafts, scanner: first, answer } = openScanner()
    answer(SaveScanDraft, failOffline)
    await first.scanPhotoSubmitted(photo)
    // Whoever leaves has it tried again at the same moment.
    answer(SaveScanDraft, () => new Promise(() => {}))
    void first.scanRetried()
    first.close()
    const pocket = openScanner({ drafts, mode: 'multiscan' })
    expect(await pocket.scanner.draftRequested(false)).toBe(undefined)
    await pocket.scanner.scanPhotoSubmitted(photo)
    pocket.scanner.close()
    // Somebody looks in, and is gone before it has come.
    const glance = openScanner({ drafts }).scanner
    const found = glance.draftRequested(false)
    glance.close()
    await found

    const { scanner } = openScanner({ drafts })
    expect(await scanner.draftRequested(false)).toBeInstanceOf(Blob)
    await toEnd()
    expect(scanner.state).toMatchObject({ status: 'finish', partsCount: 12 })
  })

  it('sends the photo of a finished scan again when another one has taken its place on the server', async () => {
    const { drafts, ...first } = openScanner()
    void first.scanner.scanPhotoSubmitted(photo)
    await toEnd()

    const { scanner, answer, asked, changed } = openScanner({ drafts })
    await scanner.draftRequested(false)
    answer(SaveScanDraft, () => draft(12, 'b'))
    answer(UseScanDraft, ({ scan_id }) => {
      if (scan_id === 'a') throw new ApiError('Gone', 'refused', 'NOT_FOUND')
      return { use_scan_draft: { scan_id } }
    })
    expect(await scanner.scanFinishRequested()).toBe(true)
    expect(scanner.state).toMatchObject({ scanId: 'b', partsCount: 12 })
    expect([asked(SaveScanDraft).length, changed.mock.calls.length, drafts.kept.size]).toEqual([1, 1, 0])
  })

  it('costs nobody a scan who leaves while it is kept', async () => {
    const { drafts, scanner, answer } = openScanner()
    let lose = () => {}
    answer(UseScanDraft, () => new Promise((_, reject) => (lose = () => reject(new ApiError('', 'offline')))))
    void scanner.scanPhotoSubmitted(photo)
    await toEnd()
    const isKept = scanner.scanFinishRequested()
    scanner.close()
    lose()
    expect(await isKept).toBe(false)
    expect(await openScanner({ drafts }).scanner.draftRequested(false)).toBeInstanceOf(Blob)
  })

  it.each(['discarded', 'taken anew'])('brings back none %s', async (how) => {
    const { scanner, drafts, answer } = openScanner()
    if (how === 'taken anew') answer(SaveScanDraft, failOffline)
    void scanner.scanPhotoSubmitted(photo)
    await toEnd()
    if (how === 'taken anew') scanner.scanSessionReset()
    scanner.close()
    const next = openScanner({ drafts })
    expect(await next.scanner.draftRequested(false)).toBe(undefined)
    expect(next.scanner.state.status).toBe('initial')
  })
})

describe('an answer that comes late', () => {
  it.each([SaveScanDraft, CountDraftIdeas, UseScanDraft])(
    'of $name leaves the next photo alone',
    async ({ name }) => {
      const { scanner, services, answer } = openScanner()
      const { request } = services.api
      let arrive = () => {}
      services.api.request = async (operation, ...question) => {
        if (operation.name === name) await new Promise<void>((resolve) => (arrive = resolve))
        return request(operation, ...question)
      }
      void scanner.scanPhotoSubmitted(photo)
      await toEnd()
      const isKept = scanner.scanFinishRequested()

      services.api.request = request
      scanner.scanSessionReset()
      arrive()
      await Promise.resolve()
      answer(SaveScanDraft, () => wait(10).then(() => draft(20, 'b')))
      void scanner.scanPhotoSubmitted(photo)
      expect(await isKept).toBe(false)
      expect(scanner.state).toMatchObject({ finishStatus: 'initial', partsCount: 0, ideasCount: 0 })
      await toEnd()
      expect(scanner.state).toMatchObject({ status: 'finish', scanId: 'b', partsCount: 20 })
    },
  )

  it('about the limits holds up no scan', async () => {
    const { scanner } = openScanner()
    const slow = openScanner()
    slow.answer(GetJsonConfig, () => new Promise(() => {}))
    for (const { scanner: open } of [{ scanner }, slow]) {
      void open.scanPhotoSubmitted(photo)
      await toEnd()
      expect(open.state.status).toBe('finish')
    }
  })
})

describe('a failure', () => {
  it('to send the photo can be tried again, and is once the server is back', async () => {
    const { scanner, answer, events, progress, reported } = openScanner()
    answer(SaveScanDraft, failOffline)
    void scanner.scanPhotoSubmitted(photo)
    await toEnd()
    expect(hasFailed(scanner.state)).toBe(true)
    expect(progress.state.frame).toBe('whole')
    expect(reported()).toContain('scanning_detection_error')

    answer(SaveScanDraft, () => draft(12))
    events.send('ConnectionRestored', {})
    await toEnd()
    expect(scanner.state).toMatchObject({ status: 'finish', partsCount: 12 })
  })

  it('to keep the photo is no scan without parts', async () => {
    const { scanner, answer } = openScanner()
    answer(SaveScanDraft, () => ({ save_scan_draft: null }))
    void scanner.scanPhotoSubmitted(photo)
    await toEnd()
    expect(scanner.state.status).toBe('error')
  })

  it('to count ideas keeps the parts, and only counts again', async () => {
    const { scanner, answer, asked } = openScanner()
    answer(CountDraftIdeas, () => Promise.reject(new ApiError('Broken', 'refused')))
    void scanner.scanPhotoSubmitted(photo)
    await toEnd()
    expect(hasFailed(scanner.state)).toBe(true)
    expect(scanner.state).toMatchObject({ status: 'processing', partsCount: 12 })

    answer(CountDraftIdeas, () => ({ rbr_stavlin_snb: { totalCount: 15 } }))
    const retried = scanner.scanRetried()
    expect(isFinishingReveal(scanner.state)).toBe(true)
    await retried
    expect(scanner.state).toMatchObject({ status: 'finish', partsCount: 12, ideasCount: 15 })
    expect(asked(SaveScanDraft)).toHaveLength(1)
  })

  it('to keep the scan lets the user go on again', async () => {
    const { scanner, answer, changed } = openScanner()
    answer(UseScanDraft, failOffline)
    void scanner.scanPhotoSubmitted(photo)
    await toEnd()
    expect(await scanner.scanFinishRequested()).toBe(false)
    expect(scanner.state.finishStatus).toBe('error')
    expect(changed).not.toHaveBeenCalled()
    answer(UseScanDraft, () => ({ use_scan_draft: { scan_id: 'a' } }))
    expect(await scanner.scanFinishRequested()).toBe(true)
  })
})

describe('a scan for a pocket', () => {
  it('asks for its number first, counts no ideas and is kept under its name', async () => {
    const scans = new Scans({ status: 'initial', nextScanNumber: 1 })
    const { scanner, asked, kept } = openScanner({ mode: 'multiscan', scans })
    void scanner.draftRequested(false)
    await vi.advanceTimersByTimeAsync(100)
    expect(scanner.state.needsPocketNumber).toBe(false)
    scans.loaded(4)
    await vi.advanceTimersByTimeAsync(0)
    expect(scanner.state.needsPocketNumber).toBe(true)
    expect(scanner.nextPocketNumber).toBe(4)
    scanner.pocketNumberChosen(7, 'Tiles')
    void scanner.scanPhotoSubmitted(photo)
    await toEnd()
    expect(scanner.state).toMatchObject({ status: 'finish', needsPocketNumber: false, ideasCount: 0 })
    // Enough for quick play, too few for a pocket.
    expect(scanner.state.quality).toMatchObject({ isGood: false, hasTooFewParts: true })

    expect(await scanner.scanFinishRequested()).toBe(true)
    expect(asked(UseScanDraft)).toEqual([
      { scan_type: 'POM', scan_id: 'a', scan_number: 7, scan_name: 'Tiles' },
    ])
    expect([asked(CountDraftIdeas), asked(CountDraftPuzzles)]).toEqual([[], []])
    expect(kept.has('scannerSentCapturesCountKey')).toBe(false)
  })
})
