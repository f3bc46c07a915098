import { useState, type ReactNode } from 'react'
import type { ScanMode } from '../../../core/models/scan-mode'
import { Pressable, PrimaryButton, StepProgress } from '../../../design-system'
import { useText } from '../../../l10n'
import { PartsSourceIcon } from '../../parts-source'
import styles from './guide.module.css'

export interface GuidePage {
  readonly title: string
  readonly text: string
}

interface GuideProps<Page extends GuidePage> {
  /** Decides which icon the header shows. */
  mode: ScanMode
  title: string
  subtitle: string
  pages: readonly Page[]
  /** Duration of the page in the progress bar, for pages that advance automatically. */
  pageDurationMs?: (page: Page) => number
  /** Label of the button on the last page. */
  lastAction: string
  onDone: () => void
  /**
   * Renders the picture or video above the text. `showNext` advances to the next page and does nothing on the
   * last one.
   */
  children: (page: Page, showNext: () => void) => ReactNode
}

/**
 * Content of a sheet that explains something page by page. Tapping its left or right half turns the page, as
 * in a story.
 */
export function Guide<Page extends GuidePage>({
  mode,
  title,
  subtitle,
  pages,
  pageDurationMs,
  lastAction,
  onDone,
  children,
}: GuideProps<Page>) {
  const t = useText()
  const [current, setCurrent] = useState(0)
  const page = pages[current]!
  const isLast = current === pages.length - 1
  const showNext = () => setCurrent(Math.min(current + 1, pages.length - 1))
  const showNextOrFinish = isLast ? onDone : showNext

  return (
    <div className={styles.guide}>
      <StepProgress current={current} count={pages.length} durationMs={pageDurationMs?.(page)} />
      <header className={styles.header}>
        <PartsSourceIcon mode={mode} />
        <div>
          <h2 className="medium-14">{title}</h2>
          <p className={styles.subtitle}>{subtitle}</p>
        </div>
      </header>
      <div className={styles.page}>
        {children(page, showNext)}
        <div className={styles.texts} aria-live="polite">
          {pages.map((each, index) => (
            <div key={each.title} data-shown={index === current}>
              <h3 className="medium-23">{each.title}</h3>
              <p className={styles.text}>{each.text}</p>
            </div>
          ))}
        </div>
        <Pressable
          className={styles.back}
          aria-label={t('Back')}
          aria-disabled={current === 0}
          onClick={() => setCurrent(Math.max(current - 1, 0))}
        />
        {/* Hidden from screen readers and the keyboard, which use the button below. */}
        <Pressable className={styles.next} aria-hidden tabIndex={-1} onClick={showNextOrFinish} />
      </div>
      <PrimaryButton
        key={current}
        name="next"
        wide
        className={styles.button}
        data-testid="scanTutorialNextButton"
        onClick={showNextOrFinish}
      >
        {isLast ? lastAction : t('Next')}
      </PrimaryButton>
    </div>
  )
}
