import type { UserCraft } from '../../../core/models/user-craft'
import { type ListPage, PagedListBloc } from '../../../core/paging'
import type { Use } from '../../../core/services'
import { followPosts, type IsHidden } from './follow-posts'

/** A list of posts that stays true while it is open. Without `hide` a post that is to go does so at once. */
export function listPosts(
  { events }: Use<'events'>,
  load: (cursor: string) => Promise<ListPage<UserCraft>>,
  hide?: (isHidden: IsHidden) => void,
): PagedListBloc<UserCraft> {
  const list = new PagedListBloc({
    load: async (cursor) => {
      const page = await load(cursor)
      events.send('CraftsTold', { posts: page.items })
      return page
    },
    idOf: ({ id }) => id,
    events,
  })
  const drop = (isHidden: IsHidden) => list.changeItems((posts) => posts.filter((post) => !isHidden(post)))
  const change = (now: (post: UserCraft) => UserCraft) => list.changeItems((posts) => posts.map(now))
  list.onClose(followPosts(events, { hide: hide ?? drop, change }))
  return list
}
