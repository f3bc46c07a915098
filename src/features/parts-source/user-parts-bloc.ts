import * as v from 'valibot'
import { throwUnlessApiError } from '../../core/api/api'
import { isEqual } from '../../core/is-equal'
import { LoadingHolder } from '../../core/loading-holder'
import type { LoadStatus } from '../../core/models/load-status'
import { type ScanMode, scanModes } from '../../core/models/scan-mode'
import { noUserParts, type PileInfo, type UserPartsInfo } from '../../core/models/user-parts-info'
import type { PickServices } from '../../core/services'
import { deleteCachedImage } from '../../core/storage/image-cache'
import { flagPreference, type Preference } from '../../core/storage/preferences'
import { fetchUserPartsInfo } from './api'
import { analyticsSourceNames } from './source-name'

declare module '../../core/services' {
  interface AppServices {
    readonly userParts: UserPartsDataBloc
  }
}

declare module '../../core/events' {
  interface AppEvents {
    /** The user's bricks have changed. */
    PartsChanged: {
      /** If given, ideas are matched against this source from now on. */
      readonly source?: ScanMode
      /**
       * Given if a new quick-play scan has replaced the previous one. All data about the previous scan is
       * then outdated.
       */
      readonly pile?: PileInfo
      /** Whether another phone of the user has made the change, or one whose response was lost. */
      readonly isFromOtherDevice?: boolean
      /** The bricks of the page on which the user has made the change. That page needs no reload. */
      readonly by?: object
    }
  }
}

type Services = PickServices<'api' | 'events' | 'preferences' | 'analytics'>

export interface UserPartsDataState {
  readonly status: LoadStatus
  /** Whether the server has responded for this user. Until then, `data` comes from the preferences. */
  readonly isLoaded: boolean
  /** The user's bricks from all sources. */
  readonly data: UserPartsInfo
  /** The source whose bricks the ideas are matched against; null if the user has no bricks. */
  readonly selectedSource: ScanMode | null
  /** The source shown on the workshop tab. */
  readonly workshopMode: ScanMode
  /** Whether the user has seen the introduction to pockets, or has pockets already. */
  readonly multiscanTutorialShown: boolean
}

const lastSourcePreference: Preference<ScanMode | null> = {
  key: 'last_ideas_data_source',
  fallback: null,
  accepts: (stored): stored is ScanMode => scanModes.some((mode) => mode === stored),
}
const tutorialShownPreference = flagPreference('isMultiscanTutorialShownKey')

/** The latest known bricks. They are shown after a restart until the server has responded. */
const lastPartsPreference: Preference<UserPartsInfo> = {
  key: 'lastPartsKey',
  fallback: noUserParts,
  accepts: (stored): stored is UserPartsInfo => v.is(userPartsInfoSchema, stored),
}
const partsSourceSchema = v.object({
  brickCount: v.number(),
  itemCount: v.number(),
  items: v.array(v.object({ imageUrl: v.string(), number: v.number() })),
})
const userPartsInfoSchema = v.object({
  single: partsSourceSchema,
  collection: partsSourceSchema,
  multiscan: partsSourceSchema,
  // `JSON.stringify` turns the date into a string.
  scanDate: v.nullable(v.string()),
  isDemo: v.boolean(),
  verifiedBrickCount: v.number(),
})

const initialState = {
  status: 'initial',
  isLoaded: false,
  data: noUserParts,
  selectedSource: null,
  multiscanTutorialShown: true,
} satisfies Partial<UserPartsDataState>

/** Holds the user's bricks from all sources, and which source the ideas are matched against. */
export class UserPartsDataBloc extends LoadingHolder<UserPartsDataState> {
  readonly #load = this.createLoader({
    request: (onStale) => fetchUserPartsInfo(this.services.api, onStale),
    onSuccess: (data) => this.#applyResponse(data),
    onStatus: (status) => this.emit({ status }),
  })
  /** Source to select after the next successful load. If a load fails, the source stays pending. */
  #pendingSource: ScanMode | undefined
  /**
   * Photo of the last known quick-play scan. If a pocket has the same photo, another phone has made a new
   * scan, and the server has turned the old one into that pocket.
   */
  #pilePhotoUrl: string | undefined
  /** Photo that this phone has replaced with a new quick-play scan. */
  #replacedPhotoUrl: string | undefined

  constructor(private readonly services: Services) {
    super(services.events, { ...initialState, workshopMode: 'single' })
    const { scanDate, ...last } = services.preferences.get(lastPartsPreference)
    const data = { ...last, scanDate: scanDate && new Date(scanDate) }
    this.emit({ data, selectedSource: this.#chooseSource(data) })
    this.#pilePhotoUrl = pilePhotoUrlOf(data)
    const { events } = services
    this.onClose(
      events.on('PartsChanged', ({ source, pile }) => {
        if (pile) this.#applyNewPile(pile)
        void this.load(source)
      }),
    )
    this.onClose(events.on('UserChanged', () => void this.#reset()))
  }

  /**
   * Called whenever the user's bricks may have changed. `source`: selected after loading, even if the phone
   * closes the app before that.
   */
  async load(source?: ScanMode): Promise<void> {
    if (source) {
      this.#pendingSource = source
      this.services.preferences.set(lastSourcePreference, source)
    }
    await this.#load()
  }

  #applyResponse(data: UserPartsInfo): void {
    const selectedSource = this.#pendingSource ?? this.#chooseSource(data)
    const pocket = findPocket(data, this.#pilePhotoUrl)?.number
    this.#deleteUnusedPhoto(data)
    this.#pilePhotoUrl = pilePhotoUrlOf(data)
    this.#pendingSource = undefined
    this.emit({
      status: 'success',
      isLoaded: true,
      data,
      selectedSource,
      multiscanTutorialShown:
        data.multiscan.itemCount > 0 || this.services.preferences.get(tutorialShownPreference),
    })
    this.services.preferences.set(lastPartsPreference, data)
    if (pocket) this.services.events.send('PileMovedToPocket', { pocket })
  }

  /** Deletes the photo of the previous quick-play scan from the phone, unless that scan is now a pocket. */
  #deleteUnusedPhoto(data: UserPartsInfo): void {
    const photoUrl = this.#replacedPhotoUrl ?? this.#pilePhotoUrl
    this.#replacedPhotoUrl = undefined
    if (photoUrl && photoUrl !== pilePhotoUrlOf(data) && !findPocket(data, photoUrl))
      void deleteCachedImage(photoUrl)
  }

  /** Sends `PartsChanged` if another phone of the user has changed the bricks. */
  async checkOtherDevices(): Promise<void> {
    const { api, events } = this.services
    const { status, data: previousData } = this.state
    if (status !== 'success') return
    try {
      const data = await fetchUserPartsInfo(api)
      if (this.state.data === previousData && !isEqual(data, previousData))
        events.send('PartsChanged', { isFromOtherDevice: true })
    } catch (error) {
      // A failed check isn't shown, because it runs in the background and is repeated later.
      throwUnlessApiError(error)
    }
  }

  partsSourceSelected(source: ScanMode): void {
    this.#pendingSource = undefined
    this.emit({ selectedSource: source })
    this.services.preferences.set(lastSourcePreference, source)
  }

  /**
   * Logs a tap on a source. In an open list the tap selects the source; in a closed one it only opens the
   * list.
   */
  sourceTapped(source: ScanMode, isListOpen: boolean): void {
    const { analytics } = this.services
    const name = analyticsSourceNames[source]
    const suffix = hasParts(this.state.data, source) ? 'with_parts' : 'without_parts'
    if (isListOpen) analytics.logAnalyticsEvent('parts_source_tapped', { chosen: `${name}_${suffix}` })
    else analytics.logAnalyticsEvent('parts_source_list_tapped', { state: name })
  }

  workshopModeChanged(workshopMode: ScanMode): void {
    this.emit({ workshopMode })
  }

  multiscanTutorialSeen(): void {
    this.emit({ multiscanTutorialShown: true })
    this.services.preferences.set(tutorialShownPreference, true)
  }

  /** Returns a source with bricks: the selected one, else the one in the preferences, else any. */
  #chooseSource(data: UserPartsInfo): ScanMode | null {
    const { isLoaded, selectedSource } = this.state
    const candidates = [
      isLoaded ? selectedSource : null,
      this.services.preferences.get(lastSourcePreference),
      ...scanModes,
    ]
    return candidates.find((mode) => mode && hasParts(data, mode)) ?? null
  }

  /** Shows a new quick-play scan immediately, without waiting for the server. */
  #applyNewPile(pile: PileInfo): void {
    const data = { ...this.state.data, ...pile }
    this.#replacedPhotoUrl ??= this.#pilePhotoUrl
    this.#pilePhotoUrl = pilePhotoUrlOf(data)
    this.services.preferences.set(lastPartsPreference, data)
    this.emit({ data, selectedSource: 'single' })
  }

  #reset(): Promise<void> {
    this.#pendingSource = this.#pilePhotoUrl = undefined
    this.services.preferences.remove(lastPartsPreference)
    this.emit(initialState)
    return this.load()
  }
}

const findPocket = ({ multiscan }: UserPartsInfo, photoUrl: string | undefined) =>
  multiscan.items.find(({ imageUrl }) => imageUrl === photoUrl)
const pilePhotoUrlOf = ({ single }: UserPartsInfo) => single.items[0]?.imageUrl

export function hasParts(data: UserPartsInfo, mode: ScanMode): boolean {
  return data[mode].brickCount > 0
}
