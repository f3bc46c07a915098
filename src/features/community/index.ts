import type { UserCraft } from '../../core/models/user-craft'

export { ReviewMark } from './post/review-mark'
export { useFollow, useLike } from './use-marks'

export interface PostArguments {
  id: string
  /** What the list knows that leads here: it is shown at once. */
  post?: UserCraft
}

declare module '../../core/navigation/route' {
  interface PageArguments {
    '/photoDetailedScreen': PostArguments
    '/photoFullScreen': { imageUrl: string; name: string }
  }
}
