import type { UserCraft } from '../../../core/models/user-craft'
import { type ListPage, PagedListBloc } from '../../../core/paged-list-bloc'
import type { PickServices } from '../../../core/services'
import { observePosts, type PostPredicate } from './observe-posts'

/**
 * Creates a list of posts that also shows changes made on other pages. `hide`: removes hidden posts, for
 * example after an animation. By default, they disappear immediately.
 */
export function createPostList(
  { events }: PickServices<'events'>,
  load: (cursor: string) => Promise<ListPage<UserCraft>>,
  hide?: (isHidden: PostPredicate) => void,
): PagedListBloc<UserCraft> {
  const list = new PagedListBloc({
    load: async (cursor) => {
      const page = await load(cursor)
      events.send('CraftsUpdated', { posts: page.items })
      return page
    },
    idOf: ({ id }) => id,
    events,
  })
  const removeHidden = (isHidden: PostPredicate) =>
    list.changeItems((posts) => posts.filter((post) => !isHidden(post)))
  const update = (toUpdated: (post: UserCraft) => UserCraft) =>
    list.changeItems((posts) => posts.map(toUpdated))
  list.onClose(observePosts(events, { hide: hide ?? removeHidden, update }))
  return list
}
