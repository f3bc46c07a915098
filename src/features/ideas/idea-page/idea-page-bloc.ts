import { isServerReached, type OnStale } from '../../../core/api/api'
import { createSerialQueue } from '../../../core/serial-queue'
import { LoadingHolder } from '../../../core/loading-holder'
import type { IdeaItem, IdeaSummary } from '../../../core/models/idea'
import type { LoadStatus } from '../../../core/models/load-status'
import type { UserCraft } from '../../../core/models/user-craft'
import type { PageArguments } from '../../../core/navigation/route'
import type { PagedListBloc } from '../../../core/paged-list-bloc'
import type { PickServices } from '../../../core/services'
import { wait } from '../../../core/wait'
import { webUrl } from '../../../core/settings/app-config'
import { createPostList } from '../../community'
import { reloadOnceReconnected } from '../../parts-source'
import type { SharedLink } from '../../share'
import { ideaShareLink } from '../idea-share-link'
import { countInstructionPages, fetchIdea, fetchIdeaPhotos, saveSetCount } from './api'
import { IdeaAnalytics } from './idea-analytics'
import { IdeaPartsBloc } from './parts/idea-parts-bloc'

declare module '../../../core/events' {
  interface AppEvents {
    /** Sent after the server has saved how many copies of a set the user owns. */
    SetCountSaved: { readonly ideaId: string; readonly count: number }
  }
}

interface IdeaPageState {
  readonly status: LoadStatus
  /** Until the idea has loaded, this contains only the fields that the previous page had. */
  readonly idea: IdeaSummary | null
  /**
   * Whether the idea comes from the cache. The user then can't change the number of sets, because the cached
   * number may be outdated.
   */
  readonly isStale: boolean
  /** 0 if the idea has no instructions. */
  readonly instructionPageCount: number
}

export type IdeaPageServices = PickServices<
  | 'api'
  | 'events'
  | 'analytics'
  | 'config'
  | 'sounds'
  | 'userParts'
  | 'savedIdeas'
  | 'abuseReports'
  | 'ideaProgress'
>

/** Maximum number of photos on the idea page. A separate page shows all of them. */
export const previewPhotoCount = 14
export const maxSetCount = 100
/** Idle time after the last tap before the number of sets is saved. */
const setCountDebounceMs = 500

/**
 * State of the idea page. The parts and photos load separately, so each can fail without the rest of the
 * page.
 */
export class IdeaPageBloc extends LoadingHolder<IdeaPageState> {
  readonly parts: IdeaPartsBloc
  readonly photos: PagedListBloc<UserCraft>
  readonly analytics: IdeaAnalytics
  readonly #id: string
  readonly #showsPhotos: boolean
  readonly #load = this.createLoader({
    request: async () => {
      let isStale = false
      const onStale: OnStale = (reconnected) => {
        isStale = true
        void reconnected.then(() => this.isClosed || void this.#load({ isUserInitiated: false }))
      }
      const { api } = this.services
      this.#recentSetCount = null
      // The response doesn't contain `userPartCount`. The previous value stays until `#updateUserPartCount`
      // runs.
      const [idea, instructionPageCount] = await Promise.all([
        fetchIdea(api, this.#id, this.state.idea?.userPartCount, onStale),
        countInstructionPages(api, this.#id, () => {}),
      ])
      return { idea, isStale, instructionPageCount }
    },
    onSuccess: (loaded) => {
      const tappedSetCount = this.#hasUnsavedSetCount ? this.state.idea?.set?.userCount : undefined
      this.#savedSetCount = this.#recentSetCount ?? loaded.idea.set?.userCount ?? 0
      this.emit({ ...loaded, status: 'success' })
      this.#changeSetCount(tappedSetCount ?? this.#savedSetCount)
      this.parts.ideaLoaded(loaded.idea.parts)
      this.#updateUserPartCount()
      void this.#reportShown()
    },
    onStatus: (status) => (status === 'gone' ? this.#ideaGone() : this.emit({ status })),
  })
  /**
   * How many copies of the set the user owns according to the server. `state.idea` may already contain a
   * newer number, which is still being saved.
   */
  #savedSetCount = 0
  /**
   * Number of sets that was saved after the latest request for the idea; null if there is none. The response
   * may still contain the old number.
   */
  #recentSetCount: number | null = null
  /**
   * Request for the photos; null if no event has to be logged. `idea_shown` is logged after this request,
   * because the event contains the number of photos.
   */
  #photosToReport: Promise<unknown> | null = null
  readonly #enqueue = createSerialQueue()
  #lastSetCountTap = 0
  #hasUnsavedSetCount = false
  #resolveFlush = () => {}

  constructor(
    readonly services: IdeaPageServices,
    { id, source, idea, fromCollectionSets }: PageArguments['/ideaDetail'],
  ) {
    super(services.events, {
      status: 'initial',
      idea: idea ? placeholderIdea(idea) : null,
      isStale: false,
      instructionPageCount: 0,
    })
    const { api, events } = services
    this.#id = id
    this.#showsPhotos = !fromCollectionSets
    this.parts = new IdeaPartsBloc(services, id, !fromCollectionSets)
    const onStalePhotos: OnStale = (reconnected) =>
      void reconnected.then(() => this.isClosed || void this.photos.refresh())
    this.photos = createPostList(services, (cursor) =>
      fetchIdeaPhotos(
        api,
        id,
        cursor,
        previewPhotoCount,
        // Accepts cached photos only until the page has loaded. Later they could be older than the visible
        // ones.
        this.state.status === 'success' ? null : onStalePhotos,
      ),
    )
    this.analytics = new IdeaAnalytics(services, this, source)
    this.onClose(
      this.parts.subscribe(() => this.#updateUserPartCount()),
      () => this.parts.close(),
      () => this.photos.close(),
      () => this.flushSetCount(),
      events.on('SignOutStarted', () => this.flushSetCount()),
      events.on('UserHidden', ({ userId }) => {
        if (this.state.idea?.author?.id !== userId) return
        this.#changeIdea({ author: null })
        // Ideas that the blocked user has submitted disappear, and this may be one of them.
        this.#revalidate()
      }),
      events.on('IdeaHidden', (hidden) => hidden.id === id && this.#revalidate()),
      // The user has changed the number of sets on another page of this set. That page may be closed by now,
      // because saving takes a moment.
      events.on('SetCountSaved', ({ ideaId, count }) => {
        if (ideaId !== id) return
        this.#savedSetCount = this.#recentSetCount = count
        if (!this.#hasUnsavedSetCount) this.#changeSetCount(count)
      }),
      // Another phone of the user may have changed the number of sets.
      events.on('PartsChanged', ({ isFromOtherDevice }) => isFromOtherDevice && this.#revalidate()),
      events.on('UserCraftsChanged', () => void this.photos.refresh()),
      events.on('UserChanged', () => void this.load()),
      events.on('LanguageChanged', () => void this.load()),
    )
  }

  async load(): Promise<void> {
    const photos = this.#showsPhotos ? this.photos.refresh() : Promise.resolve()
    this.#photosToReport = photos
    await Promise.all([this.#load(), photos])
  }

  /**
   * Logs `idea_shown` after the first successful request of each `load`. Background reloads aren't logged.
   */
  async #reportShown(): Promise<void> {
    const photos = this.#photosToReport
    this.#photosToReport = null
    if (!photos) return
    await photos
    if (!this.isClosed) this.analytics.ideaShown()
  }

  /** Reloads the idea in the background. It may have changed or no longer exist. */
  #revalidate(): void {
    if (this.state.status === 'success') void this.#load({ isUserInitiated: false })
  }

  #ideaGone(): void {
    this.emit({ status: 'gone', idea: null })
    // Removes the idea from the lists on other pages too.
    this.services.events.send('IdeaHidden', { id: this.#id })
  }

  startTapped(): void {
    this.analytics.startTapped()
    this.services.sounds.playHapticFeedback('mediumImpact')
  }

  shareLink(by: string): SharedLink | null {
    const { idea } = this.state
    return idea && ideaShareLink(idea, by, webUrl(this.services.config, 'ideas', idea.id))
  }

  /** Returns false if the change could not be saved. */
  async saveTapped(): Promise<boolean> {
    const { status, idea } = this.state
    if (status !== 'success' || !idea) return true
    const { savedIdeas, sounds } = this.services
    const isSaved = savedIdeas.isOn(idea.id, idea.isFavorite)
    if (isSaved) sounds.playHapticFeedback('lightImpact')
    else sounds.playSoundEffect('bookmark', 'lightImpact')
    const outcome = await savedIdeas.toggleValue(idea.id, isSaved)
    if (outcome === 'saved') this.analytics.favoriteTapped(!isSaved)
    if (outcome === 'gone') this.#ideaGone()
    return outcome !== 'error'
  }

  /**
   * Shows the new number immediately, but saves it only after a pause in tapping or when `flushSetCount` is
   * called.
   */
  async setCountChanged(count: number): Promise<void> {
    const { idea, isStale } = this.state
    const set = idea?.set
    if (!set || isStale) return
    const { api, events } = this.services
    const tap = ++this.#lastSetCountTap
    const isLast = () => tap === this.#lastSetCountTap
    this.#hasUnsavedSetCount = true
    this.#changeSetCount(count)
    const flushed = new Promise<void>((resolve) => (this.#resolveFlush = resolve))
    await Promise.race([wait(setCountDebounceMs), flushed])
    if (!isLast()) return
    try {
      const isSaved = await this.#enqueue(async () => {
        // While this number was waiting, a newer one may have been saved by `flushSetCount`.
        if (!isLast()) return false
        await saveSetCount(api, { id: idea.id, set }, count)
        return true
      }, flushed)
      if (!isSaved) return
      if (isLast()) this.#hasUnsavedSetCount = false
      events.send('SetCountSaved', { ideaId: idea.id, count })
      events.send('PartsChanged', {})
    } catch (error) {
      if (isLast()) {
        this.#hasUnsavedSetCount = false
        this.#changeSetCount(this.#savedSetCount)
      }
      if (!isServerReached(error)) reloadOnceReconnected(events)
      throw error
    }
  }

  /**
   * Saves the number of sets without waiting. Called when the user leaves the page or the app, which may then
   * be closed for good.
   */
  flushSetCount(): void {
    this.#resolveFlush()
  }

  /**
   * Counts how many of the idea's parts the user has. For an idea without a list of parts the result is 0.
   */
  #updateUserPartCount(): void {
    const { status, found } = this.parts.state
    if (status === 'success')
      this.#changeIdea({ userPartCount: found.reduce((sum, { quantity }) => sum + quantity, 0) })
  }

  #changeSetCount(userCount: number): void {
    const set = this.state.idea?.set
    if (set) this.#changeIdea({ set: { ...set, userCount } })
  }

  #changeIdea(change: Partial<IdeaSummary>): void {
    const { idea } = this.state
    if (idea) this.emit({ idea: { ...idea, ...change } })
  }
}

/** Returns enough data to render the top of the page while the rest is loading. */
function placeholderIdea(idea: IdeaItem): IdeaSummary {
  return {
    ...idea,
    imageUrls: [idea.imageUrl],
    parts: [],
    tags: [],
    hasPartMarkup: false,
    parent: null,
    children: [],
    set: null,
    notes: null,
  }
}
