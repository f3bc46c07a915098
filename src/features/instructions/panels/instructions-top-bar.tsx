import type { ReactNode } from 'react'
import { useStateOf } from '../../../core/use-state-of'
import { Icon, IconButton, Pressable } from '../../../design-system'
import { useText } from '../../../l10n'
import type { InstructionsBloc } from '../instructions-bloc'
import styles from './instructions-top-bar.module.css'

interface InstructionsTopBarProps {
  instructions: InstructionsBloc
  onClose: () => void
  /** Shown at the end of the bar. */
  children?: ReactNode
}

/** Top bar with a back button and the page number. A tap on the number opens an overview of all pages. */
export function InstructionsTopBar({ instructions, onClose, children }: InstructionsTopBarProps) {
  const t = useText()
  const isGrid = useStateOf(instructions, ({ viewMode }) => viewMode === 'instructionGrid')
  const page = useStateOf(instructions, ({ currentPageIndex }) => currentPageIndex + 1)
  const count = useStateOf(instructions, ({ pages }) => pages.length)

  return (
    <header className={styles.bar}>
      <IconButton icon="back-m" label={t('Back')} size={28} className={styles.back} onClick={onClose} />
      {count > 0 && (
        <Pressable
          className={styles.title}
          aria-expanded={isGrid}
          onClick={() => instructions.instructionsViewModeSet(isGrid ? 'instructionList' : 'instructionGrid')}
        >
          <h1 aria-live="polite">{isGrid ? t('All pages') : `${t('Page')} ${page}/${count}`}</h1>
          <Icon name="arrow-down-m" size={20} className={isGrid ? styles.turned : styles.arrow} />
        </Pressable>
      )}
      <div className={styles.end}>{children}</div>
    </header>
  )
}
