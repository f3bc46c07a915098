import { route } from '../../../core/navigation/route'
import { BoxStepBloc } from './boxes/box-step-bloc'
import { ReviewBloc, type ReviewedPile } from './review-bloc'
import { ReviewAnalytics } from './review-analytics'
import { ReviewHintsBloc } from './review-hints-bloc'
import { ReviewPage } from './review-page'

interface ReviewArguments {
  /** Without one the quick-play scan. */
  scanId?: string
  /** It has just been scanned. */
  isNew?: boolean
  /** What is known of it already. */
  pile?: ReviewedPile
}

declare module '../../../core/navigation/route' {
  interface PageArguments {
    /** The review of a pocket, step by step. */
    '/scanEdit': ReviewArguments
  }
}

export const reviewRoute = route('/scanEdit', {
  open: (services, { scanId, isNew = false, pile }) => {
    const review = new ReviewBloc(services, new ReviewAnalytics(services.analytics, isNew), scanId, pile)
    review.onClose(services.status.onBackground(() => review.pile.flush()))
    return {
      review,
      boxes: new BoxStepBloc(review.pile),
      hints: new ReviewHintsBloc(services, review),
    }
  },
  page: ReviewPage,
})
