import { useStateOf } from '../../../core/use-state-of'
import { Appear, AppImage, PartHighlight, Thumbnail } from '../../../design-system'
import { useText } from '../../../l10n'
import type { InstructionsBloc } from '../instructions-bloc'
import { pieceBoxesOfPage } from '../page-parts'
import { Pager } from '../pager/pager'
import styles from './views.module.css'

/** One page at a time. The user's own photo lies at its corner, with the parts of the page marked. */
export function InstructionPagePager({ instructions }: { instructions: InstructionsBloc }) {
  const t = useText()
  const page = useStateOf(instructions, ({ currentPageIndex }) => currentPageIndex)
  const pages = useStateOf(instructions, (state) => state.pages)
  const isLast = (at: number) => at > 0 && at === pages.length - 1

  return (
    <>
      <Pager
        count={pages.length}
        page={page}
        onPageChange={(to) => instructions.instructionPageSelected(to)}
        onTap={() => instructions.instructionsChromeToggled()}
      >
        {(at) => (
          <div className={styles.sheet} data-last={isLast(at) || undefined} data-zoom>
            <AppImage
              src={pages[at]!.imageUrl}
              alt={`${t('Page')} ${at + 1}`}
              placeholder
              draggable={false}
              className={styles.picture}
            />
            <b aria-hidden>{at + 1}</b>
            {at === page && isLast(at) && (
              <Appear as="p" delayMs={300} className={styles.done}>
                {t('Ta-da!')}
              </Appear>
            )}
          </div>
        )}
      </Pager>
      <ScanThumbnail instructions={instructions} />
    </>
  )
}

function ScanThumbnail({ instructions }: { instructions: InstructionsBloc }) {
  const t = useText()
  const photo = useStateOf(instructions, ({ scanPhoto }) => scanPhoto)
  const boxes = useStateOf(instructions, (state) => pieceBoxesOfPage(state).boxes)
  if (!photo || boxes.length === 0) return null
  return (
    <Thumbnail
      className={styles.thumbnail}
      label={t('Show where the parts lie')}
      shape={photo.width > photo.height ? 'wide' : 'tall'}
      onTap={() => instructions.instructionsViewModeSet('singleScanMap')}
    >
      <AppImage src={photo.imageUrl} alt="" fit="cover" placeholder />
      <PartHighlight variant="thumbnail" boxes={boxes} />
    </Thumbnail>
  )
}
