/*
 * Holds the state of a page about one user's followers and followings: two paged lists, their
 * counts and the list chosen for display. Follow events refresh a list in place, while hiding a
 * user filters both lists without a request. The counts subscribe to these events themselves.
 */
import type { UserProfile } from '../../../core/models/user-profile'
import type { PageArguments } from '../../../core/navigation/route'
import { PagedListBloc } from '../../../core/paged-list-bloc'
import { StateHolder } from '../../../core/state-holder'
import { FollowCountsBloc, type FollowCountsServices } from './follow-counts-bloc'
import { fetchFollows, type FollowListKind } from './people-api'

/** Two lists: the followers of a user, and the users whom this user follows. */
export class FollowListsBloc extends StateHolder<{ readonly chosen: FollowListKind }> {
  readonly counts: FollowCountsBloc
  readonly followers: PagedListBloc<UserProfile>
  readonly followings: PagedListBloc<UserProfile>
  readonly isOwn: boolean

  constructor(services: FollowCountsServices, { userId, kind }: PageArguments['/followingScreen']) {
    super({ chosen: kind })
    const { api, events, auth } = services
    // Compared once, when the page state is created.
    this.isOwn = userId === auth.state.userId
    this.counts = new FollowCountsBloc(services, userId)
    const createList = (listKind: FollowListKind) =>
      new PagedListBloc({
        load: (cursor) => fetchFollows(api, listKind, userId, cursor),
        idOf: ({ id }) => id,
        events,
      })
    this.followers = createList('followers')
    this.followings = createList('followings')
    // The three holders are created here, so they are closed together with this one.
    for (const holder of [this.counts, this.followers, this.followings]) this.onClose(() => holder.close())

    this.onClose(
      events.on('FollowChanged', (changed) => {
        // Users who were just unfollowed stay in the list, so that the tap can be undone.
        const isListed = this.followings.state.items.some(({ id }) => id === changed.userId)
        // On the user's own page, unfollowing a listed person changes nothing here, while
        // following someone unlisted reloads the list to include them.
        if (this.isOwn && !isListed) void this.followings.refreshInPlace()
        // The signed-in user has followed or unfollowed the owner of this page, so the owner's
        // followers differ.
        if (changed.userId === userId) void this.followers.refreshInPlace()
      }),
      events.on('UserHidden', (hidden) => {
        const withoutHidden = (people: readonly UserProfile[]) =>
          people.filter(({ id }) => id !== hidden.userId)
        this.followers.changeItems(withoutHidden)
        this.followings.changeItems(withoutHidden)
      }),
    )
  }

  /**
   * Both lists exist from the start, so switching keeps what each has loaded.
   */
  choose(chosen: FollowListKind): void {
    this.emit({ chosen })
  }
}
