import { useStateOf } from '../../../core/use-state-of'
import { Icon, IconButton, Pressable } from '../../../design-system'
import { useText } from '../../../l10n'
import { openPartsPicker } from '../parts/parts-picker'
import { type InstructionPartsProps, InstructionPartsStrip } from '../parts/parts-strip'
import styles from './bottom-panel.module.css'

/** Shows the parts of the page, and buttons to turn it. */
export function BottomPanel({ instructions, pocketPicker }: InstructionPartsProps) {
  const t = useText()
  const page = useStateOf(instructions, ({ currentPageIndex }) => currentPageIndex)
  const count = useStateOf(instructions, ({ pages }) => pages.length)
  const isHidden = useStateOf(instructions, ({ isChromeHidden }) => isChromeHidden)

  return (
    <footer className={styles.panel} data-hidden={isHidden || undefined} inert={isHidden}>
      <div className={styles.tools}>
        <Pressable
          className={styles.parts}
          data-testid={`instruction_page_${page}`}
          onClick={() => void openPartsPicker({ instructions, pocketPicker })}
        >
          <Icon name="search-m" />
          <span data-testid="builderPageCountText">{t('Parts of a build')}</span>
        </Pressable>
        <IconButton
          icon="arrow-left-m"
          label={t('Previous page')}
          className={styles.arrow}
          disabled={page === 0}
          onClick={() => instructions.instructionPageSelected(page - 1)}
        />
        <IconButton
          icon="arrow-right-m"
          label={t('Next page')}
          className={styles.arrow}
          disabled={page + 1 === count}
          onClick={() => instructions.instructionPageSelected(page + 1)}
        />
      </div>
      <InstructionPartsStrip key={page} instructions={instructions} pocketPicker={pocketPicker} />
    </footer>
  )
}
