import { useEffect, useRef } from 'react'
import { useStateOf } from '../../../core/use-state-of'
import { AppImage, Grid, Pressable } from '../../../design-system'
import { useText } from '../../../l10n'
import type { InstructionsBloc } from '../instructions-bloc'
import styles from './views.module.css'

/** All pages at a glance. */
export function InstructionPagesGrid({ instructions }: { instructions: InstructionsBloc }) {
  const t = useText()
  const current = useRef<HTMLButtonElement>(null)
  const page = useStateOf(instructions, ({ currentPageIndex }) => currentPageIndex)
  const pages = useStateOf(instructions, (state) => state.pages)

  useEffect(() => void current.current?.scrollIntoView({ block: 'center' }), [])

  const open = (at: number) => {
    instructions.instructionPageSelected(at)
    instructions.instructionsViewModeSet('instructionList')
  }

  return (
    <div className={styles.overview} data-beneath>
      <Grid columns={2} wideColumns={3} gap={10}>
        {pages.map(({ imageUrl, width, height }, at) => (
          <Pressable
            key={at}
            ref={at === page ? current : undefined}
            className={styles.cell}
            style={{ aspectRatio: width / height }}
            aria-label={`${t('Page')} ${at + 1}`}
            aria-current={at === page ? 'page' : undefined}
            onClick={() => open(at)}
          >
            <AppImage src={imageUrl} alt="" loading="lazy" className={styles.picture} />
            <b aria-hidden>{at + 1}</b>
          </Pressable>
        ))}
      </Grid>
    </div>
  )
}
