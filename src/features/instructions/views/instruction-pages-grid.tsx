import { useEffect, useRef } from 'react'
import { useStateOf } from '../../../core/use-state-of'
import { AppImage, Grid, Pressable } from '../../../design-system'
import { useText } from '../../../l10n'
import type { InstructionsBloc } from '../instructions-bloc'
import styles from './views.module.css'

/** Overview of all pages. */
export function InstructionPagesGrid({ instructions }: { instructions: InstructionsBloc }) {
  const t = useText()
  const current = useRef<HTMLButtonElement>(null)
  const page = useStateOf(instructions, ({ currentPageIndex }) => currentPageIndex)
  const pages = useStateOf(instructions, (state) => state.pages)

  useEffect(() => void current.current?.scrollIntoView({ block: 'center' }), [])

  const open = (pageIndex: number) => {
    instructions.instructionPageSelected(pageIndex)
    instructions.instructionsViewModeSet('instructionList')
  }

  return (
    <div className={styles.overview} data-under-panel>
      <Grid columns={2} wideColumns={3} gap={10}>
        {pages.map(({ imageUrl, width, height }, pageIndex) => (
          <Pressable
            key={pageIndex}
            ref={pageIndex === page ? current : undefined}
            className={styles.cell}
            style={{ aspectRatio: width / height }}
            aria-label={`${t('Page')} ${pageIndex + 1}`}
            aria-current={pageIndex === page ? 'page' : undefined}
            onClick={() => open(pageIndex)}
          >
            <AppImage src={imageUrl} alt="" loading="lazy" className={styles.picture} />
            <b aria-hidden>{pageIndex + 1}</b>
          </Pressable>
        ))}
      </Grid>
    </div>
  )
}
