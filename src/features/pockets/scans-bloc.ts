import { isServerReached, loadStatusOf } from '../../core/api/api'
import { LoadedBloc } from '../../core/loaded-bloc'
import { LoadingHolder } from '../../core/loading-holder'
import type { LoadStatus } from '../../core/models/load-status'
import { countBricks, maxScanNumber, type ScanSummary } from '../../core/models/scan-summary'
import type { PickServices } from '../../core/services'
import { deleteCachedImage } from '../../core/storage/image-cache'
import { deletePomScan, fetchScansSummary } from './api'
import { type ColorSchemeEntry, fetchColorScheme } from './color-scheme'

declare module '../../core/services' {
  interface AppServices {
    readonly scans: ScansSummaryBloc
  }
}

interface ScansSummaryState {
  /** Result of the latest load. After an error, the pockets of an earlier load stay. */
  readonly status: Exclude<LoadStatus, 'loading'>
  /** The user's pockets by descending number, without those in pending transfers. */
  readonly ownScans: readonly ScanSummary[]
  /** Pockets in pending transfers, grouped by the id of the transfer. */
  readonly exportGroups: Readonly<Record<string, readonly ScanSummary[]>>
  /** Number of all pockets, including those in pending transfers. */
  readonly scanCount: number
  readonly ownPartCount: number
  readonly ownVerifiedPartCount: number
  /** Number that the app suggests for the user's next pocket. */
  readonly nextScanNumber: number
}

type Services = PickServices<'api' | 'events' | 'analytics'>

const initialState = {
  status: 'initial',
  ownScans: [],
  exportGroups: {},
  scanCount: 0,
  ownPartCount: 0,
  ownVerifiedPartCount: 0,
  nextScanNumber: 1,
} satisfies Partial<ScansSummaryState>

/** The user's pockets. */
export class ScansSummaryBloc extends LoadingHolder<ScansSummaryState> {
  readonly #load = this.createLoader({
    request: (onStale) =>
      fetchScansSummary(this.services.api, this.state.status === 'initial' ? onStale : null),
    onSuccess: (scans) => {
      this.emit({ ...this.#summarise(scans), status: 'success' })
      this.#updateUserProperties()
    },
    onStatus: (status) => status !== 'loading' && this.emit({ status }),
  })
  #colours: LoadedBloc<readonly ColorSchemeEntry[]> | undefined

  constructor(private readonly services: Services) {
    super(services.events, initialState)
    const { events } = services
    this.onClose(events.on('PartsChanged', () => void this.load()))
    // Shows the new number of reviewed bricks immediately. The server's numbers follow with `PartsChanged`.
    this.onClose(
      events.on('ReviewClosed', ({ scanId, ...counts }) => {
        const { ownScans } = this.state
        this.emit({
          ownScans: ownScans.map((scan) => (scan.id === scanId ? { ...scan, ...counts } : scan)),
        })
      }),
      events.on('UserChanged', () => {
        this.emit(initialState)
        void this.load()
      }),
    )
  }

  /** Colours by which bricks can be filtered. `load()` requests them too, but doesn't wait for them. */
  get colours(): LoadedBloc<readonly ColorSchemeEntry[]> {
    const { api, events } = this.services
    this.#colours ??= new LoadedBloc(events, () => fetchColorScheme(api))
    return this.#colours
  }

  /** Called when the app starts, and whenever pockets may have changed. */
  async load(): Promise<void> {
    void this.colours.retry()
    await this.#load()
  }

  /**
   * Called when the user taps "Try again". Hides the error immediately, so that the tap has a visible effect.
   */
  async retry(): Promise<void> {
    this.emit({ status: 'initial' })
    await this.load()
  }

  /**
   * Called when the user has saved a new pocket, because reloading the pockets may take long or fail. The
   * next pocket needs another number.
   */
  pocketAdded(scanNumber: number): void {
    if (scanNumber < maxScanNumber)
      this.emit({ nextScanNumber: Math.max(this.state.nextScanNumber, scanNumber + 1) })
  }

  async scanDeleteRequested(scanId: string): Promise<void> {
    const { api, events } = this.services
    try {
      await deletePomScan(api, scanId)
    } catch (error) {
      // Reloads the pockets, because the server may have deleted this one before the connection was lost.
      if (!isServerReached(error)) events.send('PartsChanged', {})
      // If the pocket is gone, the user has already deleted it on another phone. This is no error.
      if (loadStatusOf(error) !== 'gone') throw error
    }
    const scan = this.state.ownScans.find(({ id }) => id === scanId)
    if (scan) {
      this.emit({
        ownScans: this.state.ownScans.filter(({ id }) => id !== scanId),
        scanCount: this.state.scanCount - 1,
      })
      void deleteCachedImage(scan.imageUrl)
      void deleteCachedImage(scan.previewUrl)
    }
    events.send('PartsChanged', {})
  }

  #summarise(scans: readonly ScanSummary[]) {
    const ownScans = scans
      .filter(({ exportId }) => !exportId)
      .map((scan) => this.#withPreviousImageUrls(scan))
      .toSorted((a, b) => b.scanNumber - a.scanNumber)
    const exportGroups: Record<string, ScanSummary[]> = {}
    for (const scan of scans) if (scan.exportId) (exportGroups[scan.exportId] ??= []).push(scan)
    return {
      ownScans,
      exportGroups,
      scanCount: scans.length,
      ownPartCount: countBricks(ownScans),
      ownVerifiedPartCount: ownScans.reduce((sum, { verifiedParts }) => sum + verifiedParts, 0),
      // A received pocket may have the highest possible number. It is skipped, because the number after it
      // would be invalid.
      nextScanNumber: (ownScans.find(({ scanNumber }) => scanNumber < maxScanNumber)?.scanNumber ?? 0) + 1,
    }
  }

  /**
   * Keeps the URLs of pictures that are already displayed. The server may send new URLs for the same
   * pictures, which would make them load again.
   */
  #withPreviousImageUrls(scan: ScanSummary): ScanSummary {
    const previous = this.state.ownScans.find(({ id }) => id === scan.id)
    if (!previous) return scan
    return {
      ...scan,
      imageUrl: previous.imageUrl || scan.imageUrl,
      previewUrl: previous.previewUrl || scan.previewUrl,
    }
  }

  #updateUserProperties(): void {
    const { ownPartCount, scanCount } = this.state
    this.services.analytics.setAnalyticsUserProperties({
      parts_count: String(ownPartCount),
      scans_count: String(scanCount),
      inventory_parts: String(ownPartCount),
      inventory_scans: String(scanCount),
    })
  }
}
