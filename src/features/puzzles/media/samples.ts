import deck1 from './deck-1.webp'
import deck2 from './deck-2.webp'
import deck3 from './deck-3.webp'
import deck4 from './deck-4.webp'
import step2 from './step-2.webp'
import step3 from './step-3.webp'
import step4 from './step-4.webp'
import step5 from './step-5.webp'
import step6 from './step-6.webp'

/** Backs of cards, for explanations and for users without a deck. */
export const sampleBacks: readonly string[] = [deck1, deck2, deck3, deck4]
/** Pictures for the lessons until the first deck has loaded, in the order of `PuzzleLessons.pictures`. */
export const samplePictures: readonly string[] = [step2, step3, step4, step5, step6]
