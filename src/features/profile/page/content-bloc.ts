import { throwUnlessApiError } from '../../../core/api/api'
import { userCounters } from '../../../core/analytics/user-counters'
import { LoadedBloc } from '../../../core/loaded-bloc'
import type { IdeaItem } from '../../../core/models/idea'
import type { PuzzleCollection } from '../../../core/models/puzzle'
import type { UserCraft } from '../../../core/models/user-craft'
import { PagedListBloc } from '../../../core/paged-list-bloc'
import type { PickServices } from '../../../core/services'
import { onChange } from '../../../core/state-holder'
import { FollowCountsBloc, createPostList } from '../../community'
import { fetchPuzzleAlbums, viewPuzzleSolutions } from '../../puzzles'
import {
  type ContentCounter,
  type ContentKind,
  fetchIdeas,
  fetchOwnPhotos,
  fetchPhotos,
  fetchProfileCounts,
  type ProfileCounts,
} from './api'

export type ContentServices = PickServices<
  'api' | 'events' | 'analytics' | 'auth' | 'follows' | 'preferences' | 'profile'
>

/**
 * A user's photos, puzzle albums and ideas. The state contains their counts, and each kind has its own list.
 */
export class ProfileContentBloc extends LoadedBloc<ProfileCounts> {
  readonly photos: PagedListBloc<UserCraft>
  readonly albums: PagedListBloc<PuzzleCollection>
  readonly ideas: PagedListBloc<IdeaItem>
  readonly followCounts: FollowCountsBloc

  constructor(
    private readonly services: ContentServices,
    readonly userId: string,
    readonly isOwn: boolean,
  ) {
    const { api, events } = services
    super(events, async () => {
      const counts = await fetchProfileCounts(api, userId)
      if (isOwn) reportOwnCounts(services, counts)
      return counts
    })
    this.photos = createPostList(services, (cursor) =>
      isOwn ? fetchOwnPhotos(api, cursor) : fetchPhotos(api, userId, cursor),
    )
    this.albums = new PagedListBloc({
      load: (cursor) => fetchPuzzleAlbums(api, userId, cursor),
      idOf: ({ name }) => name,
      events,
    })
    this.ideas = new PagedListBloc({
      load: (cursor) => fetchIdeas(api, userId, cursor),
      idOf: ({ id }) => id,
      events,
    })
    this.followCounts = new FollowCountsBloc(services, userId)
    for (const holder of [this.photos, this.albums, this.ideas, this.followCounts])
      this.onClose(() => holder.close())
    // Takes over the photo count from the list, where it may be newer, for example after a photo was deleted.
    this.onClose(
      onChange(
        this.photos,
        ({ status, totalCount }) => (status === 'success' ? totalCount : null),
        (photos) => photos !== null && this.updateData({ photos }),
      ),
    )
    this.onClose(events.on('IdeaHidden', (hidden) => this.#removeIdea(hidden.id)))
    if (!isOwn) return
    this.onClose(events.on('UserCraftsChanged', () => void this.refresh('photo')))
    this.onClose(
      events.on('PuzzleProgressChanged', ({ puzzle }) => {
        if (puzzle.progress === 'solved') void this.refresh('puzzle')
      }),
    )
  }

  /** Called when the user's solved puzzles are visible. Removes the dot that marks new ones. */
  async markPuzzlesViewed(): Promise<void> {
    if (!this.isOwn) return
    this.updateData({ hasNewPuzzles: false })
    this.services.profile.setHasNewPuzzles(false)
    // If this request fails, the dot reappears the next time the counts are loaded.
    await viewPuzzleSolutions(this.services.api).catch(throwUnlessApiError)
  }

  /** Called when the user returns to the profile, because another device may have changed the content. */
  revalidateAll(): void {
    for (const holder of [this, this.photos, this.albums, this.ideas]) void holder.revalidate()
  }

  #removeIdea(hiddenId: string): void {
    if (!this.ideas.state.items.some(({ id }) => id === hiddenId)) return
    this.ideas.changeItems((ideas) => ideas.filter(({ id }) => id !== hiddenId))
    // On the server, the ideas after the removed one have moved up. Without a reload, the next page of the
    // list would skip one of them.
    void this.refresh('idea')
  }

  /** Reloads the counts and one list after an item was added or removed. Keeps the scroll position. */
  async refresh(kind: ContentKind): Promise<void> {
    const list = { photo: this.photos, puzzle: this.albums, idea: this.ideas }[kind]
    await Promise.all([this.load(), list.refreshInPlace()])
  }
}

/** Returns one counter for each tab. Tabs without content are left out on other users' profiles. */
export function countersOf(counts: ProfileCounts, isOwn: boolean): readonly ContentCounter[] {
  const counters: readonly ContentCounter[] = [
    { kind: 'photo', count: counts.photos },
    { kind: 'puzzle', count: counts.puzzles, hasUnviewed: counts.hasNewPuzzles },
    { kind: 'idea', count: counts.ideas },
  ]
  return isOwn ? counters : counters.filter(({ count }) => count > 0)
}

function reportOwnCounts({ analytics, preferences, profile }: ContentServices, counts: ProfileCounts): void {
  preferences.set(userCounters.user_crafts_count, counts.photos)
  analytics.setAnalyticsUserProperties({
    user_crafts_count: counts.photos,
    user_mocs_count: counts.ideas,
    solved_pzl_count: counts.puzzles,
    album_count: counts.albums,
  })
  profile.setHasNewPuzzles(counts.hasNewPuzzles)
}
