import { LoadingHolder } from '../../../../core/loading-holder'
import type { CatalogPart } from '../../../../core/models/catalog-part'
import {
  type PickedBrick,
  splitByAvailability,
  usableBricks,
} from '../../../../core/models/parts-availability'
import type { LoadStatus } from '../../../../core/models/load-status'
import type { Brick } from '../../../../core/models/brick'
import type { ScanMode } from '../../../../core/models/scan-mode'
import type { PickServices } from '../../../../core/services'
import { onChange } from '../../../../core/state-holder'
import { fetchUserPartsForIdea } from '../api'

export type PartsTab = 'found' | 'missing'

export interface IdeaPartsState extends Readonly<Record<PartsTab, readonly CatalogPart[]>> {
  /** Status of the comparison. While it is loading, `found` and `missing` contain the previous result. */
  readonly status: LoadStatus
  /** Source of the bricks that the idea is compared with; null if the user has no bricks. */
  readonly source: ScanMode | null
  /** The user's bricks that the idea needs, including those that they have removed from their scans. */
  readonly bricks: readonly Brick[]
  readonly tab: PartsTab
}

type Services = PickServices<'api' | 'events' | 'userParts' | 'ideaProgress'>

/** Compares the parts of an idea with the bricks in the user's scan, sets or pockets. */
export class IdeaPartsBloc extends LoadingHolder<IdeaPartsState> {
  readonly #services: Services
  readonly #ideaId: string
  readonly #loadUserBricks = this.createLoader({
    request: async (onStale) => {
      const { source } = this.state
      const { api, ideaProgress } = this.#services
      return Promise.all([
        source ? fetchUserPartsForIdea(api, this.#ideaId, source, onStale) : [],
        source === 'multiscan' ? ideaProgress.findPickedBricks(this.#ideaId) : [],
      ])
    },
    onSuccess: ([bricks, pickedBricks]) => {
      this.#userBricks = bricks
      this.#pickedBricks = pickedBricks
      this.#compare()
    },
    onStatus: (status) => status !== 'loading' && this.emit({ status: 'error' }),
  })
  #ideaParts: readonly CatalogPart[] | undefined
  #userBricks: readonly Brick[] | undefined
  #pickedBricks: readonly PickedBrick[] = []

  /** `comparesParts`: if false, all parts of the idea are listed, whether the user has them or not. */
  constructor(services: Services, ideaId: string, comparesParts: boolean) {
    super(services.events, {
      status: 'initial',
      source: null,
      found: [],
      missing: [],
      bricks: [],
      tab: 'found',
    })
    this.#services = services
    this.#ideaId = ideaId
    if (!comparesParts) {
      this.#userBricks = []
      return
    }
    const { events, userParts } = services
    this.#syncWithUserParts()
    this.onClose(
      onChange(
        userParts,
        ({ isLoaded, selectedSource, status }) => (isLoaded ? selectedSource : status),
        () => this.#syncWithUserParts(),
      ),
      events.on('PartsChanged', ({ pile }) => {
        const { source } = this.state
        // With a new quick-play scan, the previous result is wrong and has to disappear immediately.
        if (pile && source === 'single') this.sourceSelected(source)
        else if (source) void this.#loadUserBricks()
      }),
    )
  }

  ideaLoaded(ideaParts: readonly CatalogPart[]): void {
    this.#ideaParts = ideaParts
    this.#compare()
  }

  /** Changes the source for this page only, not for the ideas feed. */
  sourceSelected(source: ScanMode | null): void {
    this.#userBricks = undefined
    this.emit({ status: 'loading', source })
    void this.#loadUserBricks()
  }

  /** Called when the user scans a new pocket. From then on, all ideas are matched with the pockets. */
  selectPocketsForIdeas(): void {
    this.#services.userParts.partsSourceSelected('multiscan')
  }

  /** Does nothing if the tab contains no parts. */
  tabChosen(tab: PartsTab): void {
    if (this.state[tab].length > 0) this.emit({ tab })
  }

  retry(): void {
    if (this.state.status !== 'error') return
    if (this.#services.userParts.state.isLoaded) this.sourceSelected(this.state.source)
    else void this.#services.userParts.load()
  }

  #syncWithUserParts(): void {
    const { isLoaded, selectedSource, status } = this.#services.userParts.state
    if (isLoaded) this.sourceSelected(selectedSource)
    else this.emit({ status: status === 'error' ? 'error' : 'loading' })
  }

  /** Does nothing until both the idea's parts and the user's bricks have loaded. */
  #compare(): void {
    if (!this.#ideaParts || !this.#userBricks) return
    const bricks = usableBricks(this.#pickedBricks, this.#userBricks)
    const { found, missing } = splitByAvailability(this.#ideaParts, bricks)
    const tab = !found.length ? 'missing' : !missing.length ? 'found' : this.state.tab
    this.emit({ status: 'success', bricks: this.#userBricks, found, missing, tab })
  }
}
