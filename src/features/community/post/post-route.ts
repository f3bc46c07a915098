import type { UserCraft } from '../../../core/models/user-craft'
import { route } from '../../../core/navigation/route'
import { PostBloc } from './post-bloc'
import { PostPage } from './post-page'

declare module '../../../core/navigation/route' {
  interface PageArguments {
    '/photoDetailedScreen': {
      id: string
      /** The post's data from the previous page, shown until the post has been reloaded. */
      post?: UserCraft
    }
  }
}

export const postRoute = route('/photoDetailedScreen', {
  open: (services, args) => ({
    page: new PostBloc(services, args),
    likes: services.likes,
    follows: services.follows,
  }),
  page: PostPage,
})
