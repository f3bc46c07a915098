import { Fragment, type ReactNode, useMemo, useRef, useState } from 'react'
import type { CatalogPart } from '../../../core/models/catalog-part'
import { type PartShape, shapeOf, unknownShape } from '../../../core/models/part-shape'
import type { Brick } from '../../../core/models/brick'
import { useStateHolder, useStateOf } from '../../../core/use-state-of'
import {
  Appear,
  type Close,
  ErrorState,
  Icon,
  Loader,
  openSheet,
  PrimaryButton,
  useIsScrolled,
} from '../../../design-system'
import { getText, useText } from '../../../l10n'
import { PartEditTip, type PartEditTipsBloc } from '../../part-tips'
import type { PartCatalogBloc } from '../catalogue-bloc'
import { bestGuesses, partsByNumber } from '../guesses'
import { categoryLabel, partTitle } from '../part-groups'
import { PartBrowserBloc } from '../results/part-browser-bloc'
import { PartsGrid, PartResults } from '../results/part-results'
import { PartSearch } from '../results/part-search'
import { SelectedBricks } from './selected-bricks'
import styles from './part-finder.module.css'

interface PartFinderOptions {
  catalogue: PartCatalogBloc
  /** If given, a tip explains long presses when the finder is opened for the first time. */
  tips?: PartEditTipsBloc
  photo: string
  /** The bricks whose shape the user selects. */
  bricks: readonly Brick[]
  /** Whether `bricks` are all bricks of the scan. */
  isWholeScan?: boolean
  /**
   * Called with the selected shape. If it returns other bricks, the finder continues with those instead of
   * closing.
   */
  onPick: (shape: PartShape, bricks: readonly Brick[]) => readonly Brick[] | void
}

/** Opens a sheet in which the user selects the shape of some bricks. */
export function openPartFinder(options: PartFinderOptions): Promise<void> {
  options.catalogue.loadIfStale()
  return openSheet((close) => <PartFinder {...options} close={close} />, {
    label: getText()('Change shape'),
    background: 'grey',
    isFullHeight: true,
  })
}

function PartFinder({
  catalogue,
  tips,
  photo,
  bricks: initialBricks,
  isWholeScan,
  onPick,
  close,
}: PartFinderOptions & { close: Close<void> }) {
  const t = useText()
  const [bricks, setBricks] = useState(initialBricks)
  const { status, categories, previews, recent } = useStateOf(catalogue)
  const browser = useStateHolder(
    () =>
      new PartBrowserBloc(
        (query) => catalogue.search(query),
        { group: 'Guesses' },
        catalogue.services.events,
      ),
  )
  const { group, category, query } = useStateOf(browser)
  const brickId = bricks[0]?.partId
  const guesses = useMemo(() => partsByNumber(categories, bestGuesses(bricks)), [categories, bricks])
  const header = useRef<HTMLElement>(null)
  const isScrolled = useIsScrolled(header, `${group} ${category} ${brickId}`)

  const pick = (shape: PartShape) => {
    const nextBricks = onPick(shape, bricks)
    if (!nextBricks?.length) return close()
    browser.groupSelected('Guesses')
    setBricks(nextBricks)
  }
  const pickPart = (part: CatalogPart) => {
    catalogue.partPicked(part)
    pick(shapeOf(part))
  }
  const openSimilar = async (part: CatalogPart) => {
    const similarCategory = categories.find(
      ({ name, group }) => name === part.categoryName && group === part.categoryGroup,
    )
    const selectedBricks = <SelectedBricks photo={photo} bricks={bricks} />
    const chosen = similarCategory && (await openCategorySheet(part, similarCategory.parts, selectedBricks))
    if (chosen) pickPart(chosen)
  }
  const cellProps = {
    current: bricks.length === 1 ? bricks[0]?.partNum : undefined,
    onTap: pickPart,
    onLongPress: (part: CatalogPart) => void openSimilar(part),
  }

  const finder = (
    <div className={styles.finder}>
      {bricks.length > 1 && (
        <div className={styles.bulk}>
          <h2 className="regular-23">{t('Bulk edit')}</h2>
          <p className={styles.explanation}>
            {isWholeScan
              ? t('Applies one shape to every part in the scan')
              : t('Applies a single shape to all selected parts')}
          </p>
        </div>
      )}
      <header ref={header} className={styles.header}>
        <PartSearch
          browser={browser}
          categories={categories}
          firstTab={{ name: 'Guesses', title: t('Best guesses'), icon: 'filter-guesses-m' }}
          isCollapsed={isScrolled}
          className={styles.search}
        />
      </header>
      {/* The next brick gets buttons of its own, so that a double tap doesn't change that brick too. */}
      <Fragment key={brickId}>
        {/* Gets the focus after the previous brick, so that screen readers tell which one is next. */}
        {bricks.length === 1 && <h2 className="visually-hidden">{partTitle(bricks[0]!, t)}</h2>}
        {categories.length === 0 ? (
          status === 'error' ? (
            <ErrorState onRetry={() => void catalogue.load()} />
          ) : (
            <Loader placement="page" />
          )
        ) : (
          <PartResults browser={browser} categories={categories} previews={previews} {...cellProps}>
            {guesses.length > 0 && (
              <Appear className={styles.guesses}>
                <h2 className={styles.heading}>{t('Best guesses')}</h2>
                <PartsGrid parts={guesses} testId="pmScanSuggestedPart_" {...cellProps} />
              </Appear>
            )}
            {recent.length > 0 && (
              <>
                <h2 className={styles.heading}>
                  <Icon name="recent-dashed-m" /> {t('Recent')}
                </h2>
                <PartsGrid parts={partsByNumber(categories, recent)} {...cellProps} onLongPress={undefined} />
              </>
            )}
          </PartResults>
        )}
        <footer className={styles.footer}>
          <SelectedBricks photo={photo} bricks={bricks} />
          <PrimaryButton
            name="unknown"
            tone="white"
            size="m"
            className={styles.unknown}
            onClick={() => pick(unknownShape)}
          >
            {t('Mark as unknown')}
          </PrimaryButton>
        </footer>
      </Fragment>
    </div>
  )
  if (!tips) return finder
  return (
    <PartEditTip
      tips={tips}
      type="guessPart"
      isDue={guesses.length > 0 && group === 'Guesses' && !query}
      targetSelector="[data-testid=pmScanSuggestedPart_1]"
    >
      {finder}
    </PartEditTip>
  )
}

/**
 * Opens a sheet with `similarParts`, which are all parts in the category of `part`. `selectedBricks` is shown
 * below them.
 */
function openCategorySheet(
  part: CatalogPart,
  similarParts: readonly CatalogPart[],
  selectedBricks: ReactNode,
): Promise<CatalogPart | undefined> {
  const t = getText()
  const title = categoryLabel({ partGroup: part.categoryGroup, partCategory: part.categoryName }, t)
  return openSheet<CatalogPart>(
    (close) => (
      <div className={styles.similar}>
        <h2 className={styles.title}>{title}</h2>
        <PartsGrid parts={similarParts} current={part.partNumber} onTap={close} />
        <footer className={styles.footer}>{selectedBricks}</footer>
      </div>
    ),
    { label: title, background: 'grey', isFullHeight: true },
  )
}
