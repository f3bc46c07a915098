import type { PickServices } from '../../../core/services'
import { onChange, StateHolder } from '../../../core/state-holder'
import { flagPreference } from '../../../core/storage/preferences'
import type { ReviewBloc, ReviewState, ScanEditStep } from './review-bloc'

const seenPreferences = {
  detection: flagPreference('pomScanEditStepHintAutoShownKey'),
  classification: flagPreference('pomScanEditClassificationStepHintAutoShownKey'),
}

/** Shows a hint when the user opens a step for the first time, and later on request. */
export class ReviewHintsBloc extends StateHolder<{ readonly isOpen: boolean }> {
  readonly #preferences: PickServices<'preferences'>['preferences']

  constructor({ preferences }: PickServices<'preferences'>, review: ReviewBloc) {
    super({ isOpen: false })
    this.#preferences = preferences
    const stepOf = ({ status, step }: ReviewState) => (status === 'success' ? step : undefined)
    const openFirstTime = (step?: ScanEditStep) => {
      this.emit({ isOpen: false })
      if (step && step !== 'colorize') this.#openOnce(seenPreferences[step])
    }
    // After a new scan, the first step is already open, so `onChange` won't report it.
    openFirstTime(stepOf(review.state))
    this.onClose(onChange(review, stepOf, openFirstTime))
  }

  hintRequested(): void {
    this.emit({ isOpen: true })
  }

  hintClosed(): void {
    this.emit({ isOpen: false })
  }

  #openOnce(preference: (typeof seenPreferences)['detection']): void {
    if (this.#preferences.get(preference)) return
    this.#preferences.set(preference, true)
    this.emit({ isOpen: true })
  }
}
