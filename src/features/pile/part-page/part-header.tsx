import { useStateOf } from '../../../core/use-state-of'
import { AppImage, CountMark } from '../../../design-system'
import { useText } from '../../../l10n'
import { kindOf } from '../../catalogue'
import type { PartPageBloc } from './part-page-bloc'
import styles from './part-page.module.css'

interface PartHeaderProps {
  page: PartPageBloc
  /** While parts for a build are gathered: how many it needs, and how many are there by now. */
  gathering?: { readonly needed: number; readonly found: number }
}

/** What a part is, and how many of it there are. */
export function PartHeader({ page, gathering }: PartHeaderProps) {
  const t = useText()
  const { part } = page
  // Whoever comes by an address knows the number only; the bricks tell the rest.
  const brick = useStateOf(page.pile, ({ parts }) => parts[0])
  const available = useStateOf(page.pile, ({ parts }) => parts.filter((one) => one.isAvailable).length)
  const kind = {
    partGroup: part.categoryGroup ?? brick?.partGroup ?? '',
    partCategory: part.categoryName ?? brick?.partCategory ?? '',
  }
  return (
    <header className={styles.header}>
      <span className={styles.picture}>
        <AppImage src={part.imageUrl ?? brick?.partImage} alt="" width={80} height={80} />
        {gathering && <CountMark count={gathering.found} target={gathering.needed} />}
      </span>
      <div>
        <p className={styles.number}>{part.partNumber}</p>
        <h1 className={styles.name}>
          {kindOf(kind, t)} {part.size ?? brick?.partSize}
        </h1>
        <p className={styles.count}>
          {!gathering && t('totalCount', { count: available })}
          {gathering &&
            (gathering.found > 0
              ? t('pickedOfTotal', { done: gathering.found, total: gathering.needed })
              : t('pickPieces', { count: gathering.needed }))}
        </p>
      </div>
    </header>
  )
}
