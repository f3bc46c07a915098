import { ApiError, throwUnlessApiError } from '../../../core/api/api'
import { LoadedBloc } from '../../../core/loaded-bloc'
import type { UserCraft } from '../../../core/models/user-craft'
import type { PageArguments } from '../../../core/navigation/route'
import { onChange } from '../../../core/state-holder'
import { observePosts } from './observe-posts'
import type { PostServices } from './post-actions'
import { countPhotos, fetchPost } from './posts-api'

export interface PostDetails {
  readonly post: UserCraft
  /** Number of the author's public photos; null until loaded. */
  readonly photosCount: number | null
}

export class PostBloc extends LoadedBloc<PostDetails> {
  constructor(
    readonly services: PostServices,
    { id, post }: PageArguments['/photoDetailedScreen'],
  ) {
    const { api, events } = services
    const fetchDetails = async () => {
      const post = await fetchPost(api, id)
      if (!post) throw new ApiError('This photo no longer exists', 'refused', 'NOT_FOUND')
      events.send('CraftsUpdated', { posts: [post] })
      if (!post.author) return { post, photosCount: null }
      const { author } = post
      // If the count can't be loaded, the page is shown without it.
      const photosCount = await countPhotos(api, author.id, author.isCurrentUser).catch(throwUnlessApiError)
      return { post, photosCount: photosCount ?? null }
    }
    super(events, fetchDetails, post && { post, photosCount: null })
    this.onClose(
      observePosts(events, {
        hide: (isHidden) => this.state.data && isHidden(this.state.data.post) && void this.load(),
        update: (toUpdated) => {
          const { data } = this.state
          if (!data) return
          const post = toUpdated(data.post)
          this.updateData({ post })
          // The number of public photos has changed, too.
          if (post.reviewStatus !== data.post.reviewStatus) void this.revalidate()
        },
      }),
    )
    // If the photo count couldn't be loaded, loads it when the connection is restored.
    this.onClose(
      events.on('ConnectionRestored', () => {
        const { status, data } = this.state
        if (status === 'success' && data?.post.author && data.photosCount === null) void this.revalidate()
      }),
    )
    // If the post turns out to be deleted, removes it from all other pages too.
    this.onClose(
      onChange(
        this,
        ({ status }) => status === 'gone',
        (isGone) => isGone && events.send('CraftHidden', { id }),
      ),
    )
  }
}
