import { useStateOf } from '../../../core/use-state-of'
import { Appear, AppImage, BrickHighlight, Thumbnail } from '../../../design-system'
import { useText } from '../../../l10n'
import type { InstructionsBloc } from '../instructions-bloc'
import { brickBoxesOfPage } from '../page-parts'
import { Pager } from '../pager/pager'
import styles from './views.module.css'

/** Shows one page at a time. A thumbnail of the user's photo in the corner marks the parts of the page. */
export function InstructionPagePager({ instructions }: { instructions: InstructionsBloc }) {
  const t = useText()
  const page = useStateOf(instructions, ({ currentPageIndex }) => currentPageIndex)
  const pages = useStateOf(instructions, (state) => state.pages)
  const isLast = (pageIndex: number) => pageIndex > 0 && pageIndex === pages.length - 1

  return (
    <>
      <Pager
        count={pages.length}
        page={page}
        onPageChange={(newPage) => instructions.instructionPageSelected(newPage)}
        onTap={() => instructions.instructionsChromeToggled()}
      >
        {(pageIndex) => (
          <div className={styles.instructionPage} data-last={isLast(pageIndex) || undefined} data-zoom>
            <AppImage
              src={pages[pageIndex]!.imageUrl}
              alt={`${t('Page')} ${pageIndex + 1}`}
              placeholder
              draggable={false}
              className={styles.picture}
            />
            <b aria-hidden>{pageIndex + 1}</b>
            {pageIndex === page && isLast(pageIndex) && (
              <Appear as="p" delayMs={300} className={styles.finished}>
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
  const boxes = useStateOf(instructions, (state) => brickBoxesOfPage(state).boxes)
  if (!photo || boxes.length === 0) return null
  return (
    <Thumbnail
      className={styles.thumbnail}
      label={t('Show where the parts lie')}
      shape={photo.width > photo.height ? 'wide' : 'tall'}
      onTap={() => instructions.instructionsViewModeSet('singleScanMap')}
    >
      <AppImage src={photo.imageUrl} alt="" fit="cover" placeholder />
      <BrickHighlight variant="thumbnail" boxes={boxes} />
    </Thumbnail>
  )
}
