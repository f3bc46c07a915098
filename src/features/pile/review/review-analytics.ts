import type { AnalyticsService } from '../../../core/analytics/analytics'
import { partsMatchPercent } from '../../../core/models/parts-match'
import type { ReviewBloc } from './review-bloc'

const stepNames = { detection: 'bboxes', classification: 'shapes', colorize: 'colors' } as const

/** Logs the analytics events of a review. */
export class ReviewAnalytics {
  constructor(
    private readonly analytics: AnalyticsService,
    private readonly isNew: boolean,
  ) {}

  stepShown(review: ReviewBloc): void {
    this.#logShown(review, stepNames[review.state.step])
  }

  /** Called when the success page of a new pocket appears. */
  successShown(review: ReviewBloc): void {
    this.#logShown(review, 'success')
  }

  #logShown({ state: { scan }, totalParts, verifiedParts }: ReviewBloc, state: string): void {
    this.analytics.logAnalyticsEvent('pocket_validation_shown', {
      source: this.isNew ? 'new_pocket' : 'review_pocket',
      state,
      parts_count: totalParts,
      pocket_number: scan?.scanNumber ?? 0,
      percent_validation: partsMatchPercent(totalParts, verifiedParts),
    })
  }

  laterTapped({ state: { step } }: ReviewBloc): void {
    this.analytics.logAnalyticsEvent('later_pocket_tapped', { state: stepNames[step] })
  }

  shapesConfirmed({ state: { scan }, totalParts }: ReviewBloc): void {
    this.analytics.logAnalyticsEvent('confirm_shapes_pocket_tapped', {
      pocket_number: scan?.scanNumber ?? 0,
      parts_count: totalParts,
    })
  }
}
