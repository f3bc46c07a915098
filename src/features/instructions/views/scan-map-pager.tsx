import { type CSSProperties, useState } from 'react'
import { useStateOf } from '../../../core/use-state-of'
import { AppImage, BrickHighlight, Thumbnail } from '../../../design-system'
import { useText } from '../../../l10n'
import type { InstructionsBloc } from '../instructions-bloc'
import { brickBoxesOfPage } from '../page-parts'
import { Pager } from '../pager/pager'
import styles from './views.module.css'

/** Shows where the parts of the page are in the user's photo of the pile. */
export function ScanMapPager({ instructions }: { instructions: InstructionsBloc }) {
  const t = useText()
  const page = useStateOf(instructions, ({ currentPageIndex }) => currentPageIndex)
  const pages = useStateOf(instructions, (state) => state.pages)
  const photo = useStateOf(instructions, ({ scanPhoto }) => scanPhoto)
  const [zoom, setZoom] = useState(1)
  if (!photo) return null

  return (
    <>
      <Pager
        count={pages.length}
        page={page}
        isLockedByZoom
        onPageChange={(newPage) => instructions.instructionPageSelected(newPage)}
        onTap={() => instructions.instructionsChromeToggled()}
        onZoom={setZoom}
      >
        {(pageIndex) => (
          <div className={styles.photoArea}>
            <div
              className={styles.photo}
              style={{ '--ratio': photo.width / photo.height } as CSSProperties}
              data-zoom
            >
              <AppImage
                src={photo.imageUrl}
                alt={t('Photo of your parts')}
                placeholder
                draggable={false}
                className={styles.picture}
              />
              <BricksOnPhoto
                instructions={instructions}
                page={pageIndex}
                zoom={pageIndex === page ? zoom : 1}
              />
            </div>
          </div>
        )}
      </Pager>
      <Thumbnail
        className={styles.thumbnail}
        label={`${t('Page')} ${page + 1}`}
        onTap={() => instructions.instructionsViewModeSet('instructionList')}
      >
        <AppImage src={pages[page]!.imageUrl} alt="" />
      </Thumbnail>
    </>
  )
}

interface BricksOnPhotoProps {
  instructions: InstructionsBloc
  page: number
  zoom: number
}

function BricksOnPhoto({ instructions, page, zoom }: BricksOnPhotoProps) {
  const { boxes, sameColour } = useStateOf(instructions, (state) =>
    page === state.currentPageIndex
      ? brickBoxesOfPage(state, state.selectedPartNumber)
      : brickBoxesOfPage({ ...state, currentPageIndex: page }),
  )
  return <BrickHighlight variant="map" boxes={boxes} chosen={sameColour} zoom={zoom} />
}
