import { useCallback, useEffect, useMemo } from 'react'
import { useNavigator } from '../../../core/navigation/navigator'
import type { Brick } from '../../../core/models/brick'
import { useStateOf } from '../../../core/use-state-of'
import {
  Cell,
  EmptyState,
  ErrorState,
  GoneState,
  IconButton,
  Loader,
  openActionMenu,
  Pressable,
} from '../../../design-system'
import { catalogueName, useText } from '../../../l10n'
import { setStatusBar } from '../../../platform/screen'
import { PartEditTip } from '../../part-tips'
import { openPocketEditor, PocketNumberLabel, PocketVerificationBar } from '../../pockets'
import { ColourBar } from '../colours/colour-bar'
import { trySaveWithToast } from '../try-save-with-toast'
import { EditableBrickTile } from '../tiles/editable-brick-tile'
import { BrickSections } from '../tiles/brick-sections'
import { deleteScan } from './delete-scan'
import { groupBricks } from './pile-groups'
import type { PilePageBloc } from './pile-page-bloc'
import styles from './pile-page.module.css'

/** Shows the bricks of a scan. The page looks like an open zip bag. */
export function PilePage({ page }: { page: PilePageBloc }) {
  const t = useText()
  const navigator = useNavigator()
  const status = useStateOf(page, (state) => state.status)
  const scan = useStateOf(page, (state) => state.scans[0])
  const isEmpty = useStateOf(page.pile, ({ bricks }) => bricks.length === 0)
  useEffect(() => setStatusBar('#525252'), [])

  const openReview = () => void navigator.push('/scanEdit', { scanId: page.scanId })
  const editLabel = async () => {
    if (!scan) return
    const label = await openPocketEditor({ number: scan.scanNumber, name: scan.scanName })
    if (label) await trySaveWithToast(page.scanNameChanged(label))
  }
  const deletePile = async () => {
    if (!scan) return
    await deleteScan(navigator, page.services, scan.id, page.scanId ? 'Delete pocket?' : 'Delete scan?')
  }
  const openMenu = async () => {
    const choice = await openActionMenu<() => void>(
      (close) => (
        <>
          <Cell icon="review-parts" onClick={() => close(openReview)}>
            {t('Review bricks')}
          </Cell>
          {page.scanId && (
            <Cell icon="edit-m" onClick={() => close(() => void editLabel())}>
              {t('Edit number and label')}
            </Cell>
          )}
          <Cell
            icon="delete-m"
            tone="red"
            data-testid="pmScanDeleteAcceptBtn"
            onClick={() => close(() => void deletePile())}
          >
            {page.scanId ? t('Delete pocket') : t('Delete scan')}
          </Cell>
        </>
      ),
      { label: t('More...') },
    )
    choice?.()
  }

  return (
    <PartEditTip
      tips={page.services.tips}
      type="partRemove"
      isDue={status === 'success' && !isEmpty}
      targetSelector="[data-testid=recognition_scan_is_loaded]"
    >
      <div className={styles.page}>
        <header className={styles.topBar}>
          <IconButton
            icon="back-m"
            size={32}
            label={t('Back')}
            data-testid="pmScanBackBtn"
            onClick={() => navigator.pop()}
          />
          {scan?.id && (
            <IconButton
              icon="menu-m"
              size={32}
              label={t('More...')}
              data-testid="pmScanEditBtn"
              onClick={() => void openMenu()}
            />
          )}
        </header>
        <div className={styles.bag}>
          <div className={styles.seals} />
          {scan && (
            <section className={styles.header}>
              {page.scanId && (
                <Pressable aria-label={t('Edit number and label')} onClick={() => void editLabel()}>
                  <PocketNumberLabel value={scan.scanNumber} />
                </Pressable>
              )}
              <div className={styles.texts}>
                <h1 className={styles.name}>
                  {scan.scanName || (page.scanId ? t('Pocket') : t('Quick Play'))}
                </h1>
                {!isEmpty && <ReviewProgress page={page} onTap={openReview} />}
              </div>
            </section>
          )}
          {status === 'error' && <ErrorState onRetry={() => void page.load()} compact={!isEmpty} />}
          {status === 'gone' && <GoneState text={t('This pocket is no longer here')} />}
          {status === 'loading' && isEmpty && <Loader placement="page" />}
          {status === 'success' && isEmpty && (
            <EmptyState icon="empty_search_ic" text={t('Nothing here yet')} />
          )}
          {scan && <PartGroups page={page} photo={scan.imageUrl} />}
        </div>
      </div>
      <div className={styles.footer}>
        <ColourBar page={page} />
      </div>
    </PartEditTip>
  )
}

function ReviewProgress({ page, onTap }: { page: PilePageBloc; onTap: () => void }) {
  const t = useText()
  const total = useStateOf(page.pile, ({ bricks }) => bricks.filter((brick) => brick.isAvailable).length)
  const verified = useStateOf(page, ({ scans }) => scans[0]?.verifiedParts ?? 0)
  const done = Math.min(total, verified)
  return (
    <Pressable className={styles.reviewed} onClick={onTap}>
      <PocketVerificationBar {...{ done, total }} />
      {t('bricksReviewedOfTotal', { done, total })}
    </Pressable>
  )
}

function PartGroups({ page, photo }: { page: PilePageBloc; photo: string }) {
  const t = useText()
  const shownBricks = useStateOf(page, (state) => state.shownBricks)
  const sections = useMemo(
    () =>
      groupBricks(shownBricks).map(([name, bricks], index) => ({
        key: name,
        heading: (
          <h2 className={styles.heading} data-testid={`pmScanPartGroupName_${index}`}>
            {catalogueName(t, name)}{' '}
            <span data-testid={`pmScanPartGroupCount_${index}`}>{bricks.length}</span>
          </h2>
        ),
        bricks,
      })),
    [shownBricks, t],
  )
  const toggleAvailability = useCallback(
    (brick: Brick) => void trySaveWithToast(page.brickAvailabilityToggled(brick)),
    [page],
  )
  const renderBrick = useCallback(
    (brick: Brick) => (
      <EditableBrickTile page={page} photo={photo} brick={brick} toggleAvailability={toggleAvailability} />
    ),
    [page, photo, toggleAvailability],
  )
  return (
    <BrickSections sections={sections} testId="parts_grid_is_loaded">
      {renderBrick}
    </BrickSections>
  )
}
