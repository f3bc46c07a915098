import { type ReactNode, useRef } from 'react'
import type { CatalogPart } from '../../../core/models/catalog-part'
import { useStateOf } from '../../../core/use-state-of'
import { EmptyState, Loaded, PrimaryButton, useIsScrolled } from '../../../design-system'
import { useText } from '../../../l10n'
import { PartResults, PartSearch } from '../../catalogue'
import type { TakenBricks } from '../pick/taken-bricks'
import { PocketSections } from '../tiles/pocket-sections'
import type { MyPartsBloc } from './my-parts-bloc'
import styles from './my-parts-page.module.css'

interface PartsCabinetProps {
  parts: MyPartsBloc
  /** Given while the user is gathering bricks for a build. */
  taken?: TakenBricks
  onPartTap: (part: CatalogPart) => void
  onPocketTap?: (scanId: string) => void
  /** Called by the button in an empty cabinet. Without it, there is no button. */
  onScanTap?: () => void
  /** Shown above the search field. */
  children: ReactNode
}

/** Shows the user's own bricks by group, with a search in the whole catalogue. */
export function PartsCabinet({
  parts,
  taken,
  onPartTap,
  onPocketTap,
  onScanTap,
  children,
}: PartsCabinetProps) {
  const { browser } = parts
  const t = useText()
  const header = useRef<HTMLElement>(null)
  const { group, category, query } = useStateOf(browser)
  const categories = useStateOf(parts, ({ data }) => data?.categories ?? [])
  const hasUnknown = useStateOf(parts, ({ data }) => (data?.unknown.length ?? 0) > 0) || group === 'Unknown'
  const isScrolled = useIsScrolled(header, `${group} ${category}`)

  return (
    <>
      <header ref={header} className={styles.header}>
        {children}
        <PartSearch
          browser={browser}
          categories={categories}
          firstTab={{ name: 'All', title: t('All'), icon: 'filter-all-m' }}
          lastTab={hasUnknown && { name: 'Unknown', title: t('Unknown'), icon: 'filter-unknown-m' }}
          isCollapsed={isScrolled}
          background="grey"
          className={styles.search}
        />
      </header>
      <Loaded of={parts}>
        {() =>
          categories.length === 0 && !hasUnknown && !query ? (
            <EmptyState
              icon="empty_search_ic"
              text={t('Nothing here yet')}
              action={onScanTap && <PrimaryButton onClick={onScanTap}>{t('Scan parts')}</PrimaryButton>}
            />
          ) : (
            <PartResults browser={browser} categories={categories} hasCounts onTap={onPartTap}>
              {group === 'Unknown' && (
                <PocketSections page={parts.unknown} taken={taken} onPocketTap={onPocketTap} />
              )}
            </PartResults>
          )
        }
      </Loaded>
    </>
  )
}
