import { route } from '../../../core/navigation/route'
import { BoxStepBloc } from './boxes/box-step-bloc'
import { ReviewBloc, type ReviewedPile } from './review-bloc'
import { ReviewAnalytics } from './review-analytics'
import { ReviewHintsBloc } from './review-hints-bloc'
import { ReviewPage } from './review-page'

interface ReviewArguments {
  /** Id of a pocket; omitted for the quick-play scan. */
  scanId?: string
  /** Whether the scan was taken just now. */
  isNew?: boolean
  /** The scan and its bricks, if they have been loaded already. */
  pile?: ReviewedPile
}

declare module '../../../core/navigation/route' {
  interface PageArguments {
    /** Review of a pocket or of the quick-play scan. */
    '/scanEdit': ReviewArguments
  }
}

export const reviewRoute = route('/scanEdit', {
  open: (services, { scanId, isNew = false, pile }) => {
    const review = new ReviewBloc(services, new ReviewAnalytics(services.analytics, isNew), scanId, pile)
    return {
      review,
      boxes: new BoxStepBloc(review.pile),
      hints: new ReviewHintsBloc(services, review),
    }
  },
  page: ReviewPage,
})
