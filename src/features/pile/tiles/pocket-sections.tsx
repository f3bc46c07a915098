import { useCallback, useMemo } from 'react'
import type { Brick } from '../../../core/models/brick'
import type { ScanSummary } from '../../../core/models/scan-summary'
import { useStateOf } from '../../../core/use-state-of'
import { EmptyState, ErrorState, Icon, Loader, Pressable } from '../../../design-system'
import { useText } from '../../../l10n'
import { trySaveWithToast } from '../try-save-with-toast'
import { type BrickSection, BrickSections } from './brick-sections'
import type { BricksPageBloc } from '../bricks/bricks-page-bloc'
import type { TakenBricks } from '../pick/taken-bricks'
import { EditableBrickTile } from './editable-brick-tile'
import styles from './pocket-sections.module.css'

interface PocketSectionsProps {
  page: BricksPageBloc
  /** Called when the user taps the name of a pocket. Without it, the names aren't buttons. */
  onPocketTap?: (scanId: string) => void
  /** Given while the user is gathering bricks for a build. */
  taken?: TakenBricks
}

/** Shows bricks by pocket. A tap removes or restores a brick. Removed ones are listed at the end. */
export function PocketSections({ page, onPocketTap, taken }: PocketSectionsProps) {
  const t = useText()
  const status = useStateOf(page, (state) => state.status)
  const scans = useStateOf(page, (state) => state.scans)
  const shownBricks = useStateOf(page, (state) => state.shownBricks)
  const isEmpty = useStateOf(page.pile, ({ bricks }) => bricks.length === 0)

  const sections = useMemo(() => {
    const createSections = (isDimmed: boolean) =>
      scans.flatMap((scan): BrickSection[] => {
        const sectionBricks = shownBricks.filter(
          (brick) => brick.scanId === scan.id && brick.isAvailable !== isDimmed,
        )
        if (sectionBricks.length === 0) return []
        const heading = <PocketName scan={scan} isDimmed={isDimmed} onTap={onPocketTap} />
        return [
          {
            key: `${isDimmed ? 'removed' : 'available'}-${scan.id}`,
            heading,
            bricks: sectionBricks,
            isDimmed,
          },
        ]
      })
    const removedSections = createSections(true)
    const removedHeading: BrickSection = {
      key: 'removed',
      heading: <h2 className={styles.removedHeading}>{t('Removed')}</h2>,
      bricks: [],
      isDimmed: true,
    }
    return [
      ...createSections(false),
      ...(removedSections.length > 0 ? [removedHeading, ...removedSections] : []),
    ]
  }, [shownBricks, scans, onPocketTap, t])

  const toggleAvailability = useCallback(
    async (brick: Brick) => {
      const saving = trySaveWithToast(page.brickAvailabilityToggled(brick))
      await Promise.all([saving, taken?.brickToggled(brick, brick.isAvailable, saving)])
    },
    [page, taken],
  )
  const renderBrick = useCallback(
    (brick: Brick) => (
      <EditableBrickTile
        page={page}
        photo={scans.find(({ id }) => id === brick.scanId)?.imageUrl ?? ''}
        brick={brick}
        toggleAvailability={toggleAvailability}
      />
    ),
    [page, scans, toggleAvailability],
  )

  return (
    <>
      {status === 'error' && <ErrorState onRetry={() => void page.load()} compact={!isEmpty} />}
      {status === 'loading' && isEmpty && <Loader placement="page" />}
      {status === 'success' && isEmpty && <EmptyState icon="empty_search_ic" text={t('Nothing here yet')} />}
      <BrickSections sections={sections}>{renderBrick}</BrickSections>
    </>
  )
}

interface PocketNameProps {
  scan: ScanSummary
  isDimmed: boolean
  onTap?: (scanId: string) => void
}

function PocketName({ scan, isDimmed, onTap }: PocketNameProps) {
  const t = useText()
  const name = (
    <>
      {t('pocketNumberLabel', { count: scan.scanNumber })}
      {scan.scanName && <span>{scan.scanName}</span>}
    </>
  )
  const headingProps = { className: styles.pocket, 'data-dimmed': isDimmed || undefined }
  if (!onTap) return <h2 {...headingProps}>{name}</h2>
  return (
    <Pressable {...headingProps} onClick={() => onTap(scan.id)}>
      {name}
      <Icon name="arrow-right-m" colour="var(--icon)" />
    </Pressable>
  )
}
