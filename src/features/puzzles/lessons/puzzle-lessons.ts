import * as v from 'valibot'
import { throwUnlessApiError } from '../../../core/api/api'
import type { PuzzleItem } from '../../../core/models/puzzle'
import type { PickServices } from '../../../core/services'
import { flagPreference, type Preference } from '../../../core/storage/preferences'
import { fetchLessonPictures } from '../api'
import { sampleBacks, samplePictures } from '../media/samples'

/** When the mascot explains something, once each. */
const lessonKeys = {
  card: 'firstScreenShownKey',
  picking: 'secondScreenShownKey',
  solving: 'fourthScreenShownKey',
  solved: 'seventhScreenShownKey',
} as const
export type Lesson = keyof typeof lessonKeys

const picturesSchema = v.array(v.string())
const isPictures = (stored: unknown): stored is readonly string[] => v.is(picturesSchema, stored)
const cardsPreference: Preference<readonly string[]> = {
  key: 'assetCardsKey',
  fallback: sampleBacks,
  accepts: isPictures,
}
const illustrationsPreference: Preference<readonly string[]> = {
  key: 'illustrationAssetsKey',
  fallback: samplePictures,
  accepts: isPictures,
}

/** What the mascot has explained already, and the pictures for it: of the user's own first puzzle, once it is known. */
export class PuzzleLessons {
  constructor(private readonly services: PickServices<'api' | 'preferences'>) {}

  get cardBacks(): readonly string[] {
    return this.services.preferences.get(cardsPreference)
  }

  /** For the steps 2 to 6. */
  get pictures(): readonly string[] {
    return this.services.preferences.get(illustrationsPreference)
  }

  async savePictures(deck: readonly PuzzleItem[]): Promise<void> {
    const { api, preferences } = this.services
    preferences.set(
      cardsPreference,
      deck.map(({ back }) => back.activeImageUrl),
    )
    try {
      preferences.set(illustrationsPreference, await fetchLessonPictures(api, deck[0]!.id))
    } catch (error) {
      // The samples do as well.
      throwUnlessApiError(error)
    }
  }

  isDue(lesson: Lesson): boolean {
    return !this.services.preferences.get(flagPreference(lessonKeys[lesson]))
  }

  markShown(lesson: Lesson): void {
    this.services.preferences.set(flagPreference(lessonKeys[lesson]), true)
  }
}
