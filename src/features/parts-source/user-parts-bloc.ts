import * as v from 'valibot'
import { throwUnlessApiError } from '../../core/api/api'
import { isEqual } from '../../core/is-equal'
import { LoadingHolder } from '../../core/loading-holder'
import type { LoadStatus } from '../../core/models/load-status'
import { type ScanMode, scanModes } from '../../core/models/scan-mode'
import { noUserParts, type PileInfo, type UserPartsInfo } from '../../core/models/user-parts-info'
import type { PickServices } from '../../core/services'
import { flagPreference, type Preference } from '../../core/storage/preferences'
import { fetchUserPartsInfo } from './api'
import { sourceNames } from './source-name'

declare module '../../core/services' {
  interface AppServices {
    readonly userParts: UserPartsDataBloc
  }
}

declare module '../../core/events' {
  interface AppEvents {
    /**
     * The user has other bricks than before. Ideas turn to `source` when one is given; `pile` is a quick-play pile that
     * was kept just now: nothing that belongs to the one before may stay. `observeParts` tells them apart. `isElsewhere`:
     * another phone of the user's has changed them.
     */
    PartsChanged: { readonly source?: ScanMode; readonly pile?: PileInfo; readonly isElsewhere?: boolean }
  }
}

type Services = PickServices<'api' | 'events' | 'preferences' | 'analytics'>

export interface UserPartsDataState {
  readonly status: LoadStatus
  /** There was an answer: what stands in `data` is so, or was so a moment ago. */
  readonly isLoaded: boolean
  /** What the user has to build with; what they had last, until there is an answer. */
  readonly data: UserPartsInfo
  /** Feeds the ideas; null while the user has no parts at all. */
  readonly selectedSource: ScanMode | null
  /** The way to build that the workshop shows. */
  readonly workshopMode: ScanMode
  /** The user knows what pockets are. */
  readonly multiscanTutorialShown: boolean
}

const lastSourcePreference: Preference<ScanMode | null> = {
  key: 'last_ideas_data_source',
  fallback: null,
  accepts: (stored): stored is ScanMode => scanModes.some((mode) => mode === stored),
}
const tutorialShownPreference = flagPreference('isMultiscanTutorialShownKey')

/** What was there last: a start shows it at once, until it is known what has become of it. */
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
  // Storing makes a text of it.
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

/** The user's parts, wherever they come from, and which of them the ideas are matched against. */
export class UserPartsDataBloc extends LoadingHolder<UserPartsDataState> {
  readonly #load = this.createLoader({
    request: (onStale) => fetchUserPartsInfo(this.services.api, onStale),
    onSuccess: (data) => this.#applyResponse(data),
    onStatus: (status) => this.emit({ status }),
  })
  /** Asked for, and not selected yet; a reload that comes between must not lose it. */
  #pendingSource: ScanMode | undefined
  /** Of the quick-play pile that the user knows of: another phone's may take its place before it was ever loaded. */
  #pilePhotoUrl: string | undefined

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

  /** To be called whenever the user's parts may be others. The ideas turn to `kind` when one is given. */
  async load(source?: ScanMode): Promise<void> {
    if (source) this.#pendingSource = source
    await this.#load()
  }

  #applyResponse(data: UserPartsInfo): void {
    const selectedSource = this.#pendingSource ?? this.#chooseSource(data)
    const pocket = data.multiscan.items.find(({ imageUrl }) => imageUrl === this.#pilePhotoUrl)?.number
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

  /** Tells all that hangs on the user's parts when another phone of theirs has changed them. */
  async checkOtherDevices(): Promise<void> {
    const { api, events } = this.services
    const { status, data: before } = this.state
    if (status !== 'success') return
    try {
      const data = await fetchUserPartsInfo(api)
      if (this.state.data === before && !isEqual(data, before))
        events.send('PartsChanged', { isElsewhere: true })
    } catch (error) {
      // Nobody has asked for it: the next time will do.
      throwUnlessApiError(error)
    }
  }

  partsSourceSelected(source: ScanMode): void {
    this.#pendingSource = undefined
    this.emit({ selectedSource: source })
    this.services.preferences.set(lastSourcePreference, source)
  }

  /** In the list of sources. While it is closed only the one in use is there. */
  sourceTapped(source: ScanMode, isListOpen: boolean): void {
    const { analytics } = this.services
    const name = sourceNames[source]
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

  /** What is selected stays so while it has parts; then comes what was chosen last, then whatever there is. */
  #chooseSource(data: UserPartsInfo): ScanMode | null {
    const { isLoaded, selectedSource } = this.state
    const candidates = [
      isLoaded ? selectedSource : null,
      this.services.preferences.get(lastSourcePreference),
      ...scanModes,
    ]
    return candidates.find((mode) => mode && hasParts(data, mode)) ?? null
  }

  /** It is there from now on, however long the server takes to say so. */
  #applyNewPile(pile: PileInfo): void {
    const data = { ...this.state.data, ...pile }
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

const pilePhotoUrlOf = ({ single }: UserPartsInfo) => single.items[0]?.imageUrl

export function hasParts(data: UserPartsInfo, mode: ScanMode): boolean {
  return data[mode].brickCount > 0
}
