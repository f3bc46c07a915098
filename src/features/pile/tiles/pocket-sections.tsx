import { useCallback, useMemo } from 'react'
import type { PilePart } from '../../../core/models/pile-part'
import type { ScanSummary } from '../../../core/models/scan-summary'
import { useStateOf } from '../../../core/use-state-of'
import { EmptyState, ErrorState, Icon, Loader, Pressable } from '../../../design-system'
import { useText } from '../../../l10n'
import { editPart } from '../part-menu/edit-part'
import { trySaveWithToast } from '../try-save-with-toast'
import { type PartSection, PartSections } from './part-sections'
import type { PartsPageBloc } from '../parts/parts-page-bloc'
import { PileTile } from './pile-tile'
import styles from './pocket-sections.module.css'

interface PocketSectionsProps {
  page: PartsPageBloc
  /** Opens a pocket; without it their names only tell. */
  onPocketTap?: (scanId: string) => void
  /** A brick was taken out, or put back; also when that could not be saved. */
  onTaken?: (part: PilePart, isTaken: boolean) => void
}

/** Bricks in the pockets where they lie. A tap takes one out; what is out waits below. */
export function PocketSections({ page, onPocketTap, onTaken }: PocketSectionsProps) {
  const t = useText()
  const { pile } = page
  const status = useStateOf(page, (state) => state.status)
  const places = useStateOf(page, (state) => state.scans)
  const shown = useStateOf(page, (state) => state.shown)
  const isEmpty = useStateOf(page.pile, ({ parts }) => parts.length === 0)

  const sections = useMemo(() => {
    const sectionsOf = (isDimmed: boolean) =>
      places.flatMap((scan): PartSection[] => {
        const some = shown.filter((part) => part.scanId === scan.id && part.isAvailable !== isDimmed)
        if (some.length === 0) return []
        const heading = <PocketName scan={scan} isDimmed={isDimmed} onTap={onPocketTap} />
        return [{ key: `${isDimmed ? 'removed' : 'available'}-${scan.id}`, heading, parts: some, isDimmed }]
      })
    const out = sectionsOf(true)
    const title = { key: 'removed', heading: <h2 className={styles.out}>{t('Removed')}</h2>, parts: [] }
    return [...sectionsOf(false), ...(out.length > 0 ? [{ ...title, isDimmed: true }] : []), ...out]
  }, [shown, places, onPocketTap, t])

  const photoOf = useCallback(
    (part: PilePart) => places.find(({ id }) => id === part.scanId)?.imageUrl ?? '',
    [places],
  )
  const toggle = useCallback(
    async (part: PilePart) => {
      const saving = trySaveWithToast(page.partAvailabilityToggled(part))
      onTaken?.(part, part.isAvailable)
      if (!(await saving)) onTaken?.(part, !part.isAvailable)
    },
    [page, onTaken],
  )
  const change = useCallback(
    (part: PilePart) => void editPart(page, part, photoOf(part), (one) => void toggle(one)),
    [page, photoOf, toggle],
  )
  const draw = useCallback(
    (part: PilePart) => (
      <PileTile
        pile={pile}
        photo={photoOf(part)}
        part={part}
        onTap={(one) => void toggle(one)}
        onLongPress={change}
        testId="recognition_scan_is_loaded"
      />
    ),
    [pile, photoOf, toggle, change],
  )

  return (
    <>
      {status === 'error' && <ErrorState onRetry={() => void page.load()} compact={!isEmpty} />}
      {status === 'loading' && isEmpty && <Loader placement="page" />}
      {status === 'success' && isEmpty && <EmptyState icon="empty_search_ic" text={t('Nothing here yet')} />}
      <PartSections sections={sections}>{draw}</PartSections>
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
  const looks = { className: styles.pocket, 'data-dimmed': isDimmed || undefined }
  if (!onTap) return <h2 {...looks}>{name}</h2>
  return (
    <Pressable {...looks} onClick={() => onTap(scan.id)}>
      {name}
      <Icon name="arrow-right-m" colour="var(--icon)" />
    </Pressable>
  )
}
