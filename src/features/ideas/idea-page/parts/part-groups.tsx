import { Fragment, type ReactNode } from 'react'
import type { CatalogPart } from '../../../../core/models/catalog-part'
import { groupByCategoryGroup } from '../../../../core/models/parts-availability'
import { Grid, PartCell } from '../../../../design-system'
import { catalogueName, useText } from '../../../../l10n'
import { partLabel } from '../../part-label'
import styles from './part-groups.module.css'

interface PartGroupsProps {
  parts: readonly CatalogPart[]
  /** Returns the text on a part's badge, such as "3/6" if the user has three of six. */
  amountOf: (part: CatalogPart) => string
  isDone?: (part: CatalogPart) => boolean
  /** If omitted, the parts can't be tapped. */
  onTap?: (part: CatalogPart) => void
  /** Rendered between the first and the second group. */
  afterFirst?: ReactNode
}

/** Parts in the groups of the catalogue, such as plates or wheels. */
export function PartGroups({ parts, amountOf, isDone, onTap, afterFirst }: PartGroupsProps) {
  const t = useText()
  return [...groupByCategoryGroup(parts)].map(([group, members], index) => (
    <Fragment key={group}>
      <section className={styles.group}>
        <h3 className={styles.name}>{group ? catalogueName(t, group) : t('Without group')}</h3>
        <Grid columns={3} wideColumns={5} gap={16} rowGap={0}>
          {members.map((part) => (
            <PartCell
              key={part.partNumber}
              picture={part.imageUrl}
              size={part.size}
              number={part.partNumber}
              label={`${partLabel(t, part)}, ${amountOf(part)}`}
              badge={amountOf(part)}
              done={isDone?.(part)}
              onTap={onTap && (() => onTap(part))}
            />
          ))}
        </Grid>
      </section>
      {index === 0 && afterFirst}
    </Fragment>
  ))
}
