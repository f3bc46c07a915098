import { useNavigator } from '../../core/navigation/navigator'
import type { PagedListBloc } from '../../core/paged-list-bloc'
import { AppImage, EmptyState, Grid, PagedList, TopBar } from '../../design-system'
import { catalogueName, useText } from '../../l10n'
import { type InventoryRow, partsPerRow } from './inventory'
import styles from './inventory-page.module.css'

/** Shows the parts of all sets that the user owns, by category. */
export function InventoryPage({ inventory }: { inventory: PagedListBloc<InventoryRow> }) {
  const t = useText()
  const navigator = useNavigator()
  return (
    <div className={styles.page}>
      <TopBar title={t('In sets')} onBack={() => navigator.pop()} className={styles.bar} />
      <PagedList
        list={inventory}
        itemHeight={155}
        empty={
          <EmptyState icon="box-m" text={t('Here will be your collection: sets and bricks from them')} />
        }
      >
        {renderRow}
      </PagedList>
    </div>
  )
}

function renderRow(row: InventoryRow) {
  return <Row {...row} />
}

function Row({ heading, parts }: InventoryRow) {
  const t = useText()
  return (
    <div className={styles.row}>
      {heading && (
        <h2 className={styles.heading}>{heading.map((name) => catalogueName(t, name)).join(' – ')}</h2>
      )}
      <Grid columns={partsPerRow} gap={16}>
        {parts.map((part) => (
          <figure key={part.partNumber} className={styles.part}>
            <AppImage src={part.imageUrl} alt={catalogueName(t, part.name)} className={styles.picture} />
            <figcaption>{part.userQuantity}</figcaption>
          </figure>
        ))}
      </Grid>
    </div>
  )
}
