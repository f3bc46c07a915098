import { type ReactNode, useRef } from 'react'
import { useStateOf } from '../../../core/use-state-of'
import { AppImage, ProgressMark, Icon, TopBar, useScrolledUnder } from '../../../design-system'
import { useText } from '../../../l10n'
import { categoryLabelWithSize } from '../../catalogue'
import type { PartPageBloc } from './part-page-bloc'
import styles from './part-page.module.css'

interface PartHeaderProps {
  page: PartPageBloc
  /** Given while the user is gathering bricks for a build: how many are needed, and how many were taken. */
  pickProgress?: { readonly needed: number; readonly taken: number }
  onBack?: () => void
  /** Buttons at the end of the top bar. */
  children?: ReactNode
}

/**
 * Shows a part and how many bricks of it the user has. The top bar repeats the title once the header is
 * scrolled away.
 */
export function PartHeader({ page, pickProgress, onBack, children }: PartHeaderProps) {
  const t = useText()
  const { part } = page
  const bar = useRef<HTMLDivElement>(null)
  const heading = useRef<HTMLDivElement>(null)
  const isHeadingHidden = useScrolledUnder(bar, heading, part.partNumber)
  // A page opened by its URL knows only the part number. The first brick provides the rest.
  const brick = useStateOf(page.pile, ({ bricks }) => bricks[0])
  const availableCount = useStateOf(
    page.pile,
    ({ bricks }) => bricks.filter((brick) => brick.isAvailable).length,
  )
  const isLoaded = useStateOf(page, ({ status, scans }) => status === 'success' || scans.length > 0)
  const count = isLoaded ? availableCount : page.knownCount
  const category = {
    partGroup: part.categoryGroup ?? brick?.partGroup ?? '',
    partCategory: part.categoryName ?? brick?.partCategory ?? '',
    partSize: part.size ?? brick?.partSize ?? '',
  }
  const name = categoryLabelWithSize(category, t)
  const progress =
    pickProgress &&
    (pickProgress.taken > 0
      ? t('pickedOfTotal', { done: pickProgress.taken, total: pickProgress.needed })
      : t('pickPieces', { count: pickProgress.needed }))
  const title = (
    <>
      {pickProgress && pickProgress.taken >= pickProgress.needed && (
        <Icon name="checkmark-m" colour="var(--green)" />
      )}{' '}
      {progress ?? name}
    </>
  )
  return (
    <>
      <div ref={bar} className={styles.bar}>
        <TopBar title={isHeadingHidden && title} onBack={onBack}>
          {children}
        </TopBar>
      </div>
      <header className={styles.header}>
        <span className={styles.picture}>
          <AppImage src={part.imageUrl ?? brick?.partImage} alt="" width={80} height={80} />
          {pickProgress && <ProgressMark count={pickProgress.taken} target={pickProgress.needed} />}
        </span>
        <div ref={heading}>
          <p className={styles.number}>{part.partNumber}</p>
          <h1 className={styles.name}>{name}</h1>
          <p className={styles.count}>
            {progress ?? (count === undefined ? '\u00a0' : t('totalCount', { count }))}
          </p>
        </div>
      </header>
    </>
  )
}
