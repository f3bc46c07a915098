import type { UserCraft } from '../../../core/models/user-craft'
import { type ListPage, PagedListBloc } from '../../../core/paging'
import type { Use } from '../../../core/services'
import { type IsHidden, onPostsHidden } from './hidden-posts'
import { withNews } from './told-posts'

/**
 * A list of posts that stays true while it is open: what the user hides or deletes goes, and whatever the server says of
 * a post elsewhere shows here too. Without `hide` a post goes at once.
 */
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
  list.onClose(onPostsHidden(events, hide ?? drop))
  list.onClose(
    events.on('CraftsTold', ({ posts: told }) =>
      list.changeItems((posts) => posts.map((post) => withNews(post, told))),
    ),
  )
  list.onClose(
    events.on('ProfileChanged', ({ user }) =>
      list.changeItems((posts) =>
        posts.map((post) => (post.author?.id === user.id ? { ...post, author: user } : post)),
      ),
    ),
  )
  return list
}
