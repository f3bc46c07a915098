import { mascotSteps, Silhouette } from '../../../design-system'
import { getText, type Translate } from '../../../l10n'
import { DeckStack, type LessonPage, LessonPicture, openLessonSheet } from './lesson-sheet'
import type { Lesson, PuzzleLessons } from './puzzle-lessons'
import styles from './lesson-sheet.module.css'

const { blink, lookUp, choiceStart, choiceEnd } = mascotSteps
const lookDown = { intro: ['blink', 'look_down'], loop: [5000, 'blink'] } as const
const wink = { intro: [200, 'wink'], loop: [5000, 'blink'] } as const
const cheer = { intro: [200, 'joy'], loop: [5000, 'blink'] } as const

/** Opens a lesson, unless the user has already seen it. */
export async function openLesson(lessons: PuzzleLessons, lesson: Lesson): Promise<void> {
  if (!lessons.isDue(lesson)) return
  lessons.markShown(lesson)
  const t = getText()
  await openLessonSheet(t('Puzzles'), pages[lesson](t, lessons))
}

/** Opens all lessons again, when the user asks for help. */
export async function openAllLessons(lessons: PuzzleLessons): Promise<void> {
  const t = getText()
  const allPages = (['card', 'picking', 'solving'] as const).flatMap((lesson) => pages[lesson](t, lessons))
  await openLessonSheet(t('Puzzles'), allPages)
}

const pages: Record<Lesson, (t: Translate, lessons: PuzzleLessons) => readonly LessonPage[]> = {
  card: (t, { cardBacks }) => [
    {
      paragraphs: [
        t('Hey! This is a puzzle card!'),
        t('Rumour has it, the card will guide you to a secret figurine. Let’s see what’s behind it.'),
      ],
      picture: <DeckStack backs={cardBacks} />,
      button: t('I’m in!'),
      mascot: lookDown,
    },
  ],
  picking: (t, { pictures: [parts, highlightedPart] }) => [
    {
      paragraphs: [t('To begin, find the highlighted pieces and lay them in front of you. Just like this.')],
      picture: <LessonPicture src={highlightedPart} />,
      button: t('Got it'),
      mascot: choiceStart,
    },
    {
      paragraphs: [t('There’s no need to bother with the colours — this game is all about shapes.')],
      picture: <LessonPicture src={parts} />,
      button: t('Okay'),
      mascot: choiceEnd,
    },
  ],
  solving: (t, { pictures: [, , outline, buildOrder, figurine] }) => [
    {
      paragraphs: [
        t('But what to build with the bricks? A mystery that is! The\u00a0first hint is the build order.'),
      ],
      picture: <LessonPicture src={buildOrder} />,
      button: t('Alright'),
      mascot: lookUp,
    },
    {
      paragraphs: [t('Other clues will slowly reveal themselves. And remember! Colours are not important.')],
      picture: <LessonPicture src={outline} />,
      button: t('If you say so'),
      mascot: blink,
    },
    {
      paragraphs: [
        t('When you’ve finished your build, simply snap its photo to unveil the secret figurine.'),
      ],
      // Only a silhouette, because the figurine is still a secret.
      picture: <Silhouette src={figurine} shade={0.86} className={styles.picture} />,
      button: t('Don’t mind, if I do'),
      mascot: wink,
    },
  ],
  solved: (t) => [
    {
      paragraphs: [
        t('Hooray!'),
        t('You’ve solved the mystery and gathered your first puzzle card!'),
        t('But it’s just the beginning of a\u00a0journey. More secrets are lying ahead.'),
      ],
      button: t('Sounds great!'),
      mascot: cheer,
    },
  ],
}
