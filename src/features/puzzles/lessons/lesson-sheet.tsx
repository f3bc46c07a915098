import { type CSSProperties, type ReactNode, useState } from 'react'
import { Appear, AppImage, Mascot, type MascotStep, openSheet, PrimaryButton } from '../../../design-system'
import styles from './lesson-sheet.module.css'

export interface LessonPage {
  readonly paragraphs: readonly string[]
  readonly picture?: ReactNode
  /** Label of the button, which is the user's reply to the mascot. */
  readonly button: string
  /** Animation of the mascot. */
  readonly mascot: MascotStep
}

export function openLessonSheet(label: string, pages: readonly LessonPage[]): Promise<void> {
  return openSheet((close) => <LessonSheet pages={pages} onClose={close} />, { label })
}

/** The mascot explains the game, page by page. */
function LessonSheet({ pages, onClose }: { pages: readonly LessonPage[]; onClose: () => void }) {
  const [index, setIndex] = useState(0)
  const { paragraphs, picture, button, mascot } = pages[index]!
  const appearDelayMs = (position: number) => (index ? 300 * (position + 1) : 0)

  return (
    <div className={styles.sheet}>
      <header className={styles.head}>
        <Mascot size={72} animation={mascot} />
        {pages.length > 1 && (
          <span className={styles.count} data-testid="pzlOnboardingCounterText">
            {index + 1}/{pages.length}
          </span>
        )}
      </header>
      <div aria-live="polite">
        <div key={index} data-testid={`pzl_onboarding_page_${index}`}>
          {paragraphs.map((paragraph, position) => (
            <Appear key={paragraph} as="p" delayMs={appearDelayMs(position)} className={styles.text}>
              <span data-testid="pzlOnboardingText">{paragraph}</span>
            </Appear>
          ))}
          <Appear delayMs={appearDelayMs(paragraphs.length)}>{picture}</Appear>
        </div>
      </div>
      <PrimaryButton
        key={index}
        name="next"
        wide
        size="m"
        data-testid="pzlOnboardingOrangeButton"
        onClick={() => (pages[index + 1] ? setIndex(index + 1) : onClose())}
      >
        <span data-testid="pzlOnboardingButtonText">{button}</span>
      </PrimaryButton>
    </div>
  )
}

export function LessonPicture({ src }: { src: string | undefined }) {
  return <AppImage src={src} alt="" className={styles.picture} />
}

/** Shows up to four cards of a deck in an overlapping row, with the first one in front. */
export function DeckStack({ backs }: { backs: readonly string[] }) {
  return (
    <div className={styles.stack}>
      {backs.slice(0, 4).map((back, index) => (
        <span key={back} className={styles.card} style={{ '--index': index } as CSSProperties}>
          <AppImage src={back} alt="" />
        </span>
      ))}
    </div>
  )
}
