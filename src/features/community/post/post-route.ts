import { route } from '../../../core/navigation/route'
import type { Use } from '../../../core/services'
import type { PostArguments } from '..'
import type { PostServices } from './post-actions'
import { PostBloc } from './post-bloc'
import { PostPage } from './post-page'

export const postRoute = route('/photoDetailedScreen', {
  open: (services: PostServices & Use<'likes' | 'follows'>, args: PostArguments) => ({
    page: new PostBloc(services, args),
    likes: services.likes,
    follows: services.follows,
  }),
  page: PostPage,
})
