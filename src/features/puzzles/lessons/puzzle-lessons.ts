import * as v from 'valibot'
import { throwUnlessApiError } from '../../../core/api/api'
import type { PuzzleItem } from '../../../core/models/puzzle'
import type { PickServices } from '../../../core/services'
import { flagPreference, type Preference } from '../../../core/storage/preferences'
import { fetchLessonPictures } from '../api'
import { sampleBacks, samplePictures } from '../media/samples'

/** Preferences that remember which lessons the user has seen. */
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

/**
 * Remembers which of the mascot's lessons the user has seen, and the pictures in the lessons. The pictures
 * show the user's own puzzles, or samples until the first deck has loaded.
 */
export class PuzzleLessons {
  constructor(private readonly services: PickServices<'api' | 'preferences'>) {}

  get cardBacks(): readonly string[] {
    return this.services.preferences.get(cardsPreference)
  }

  /**
   * Five pictures: bricks, the same bricks with one highlighted, a figurine's outline, a build order, and the
   * figurine itself.
   */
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
      // After a failed request, the lessons keep their previous pictures, or the samples.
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
