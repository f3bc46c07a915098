import { useState } from 'react'
import { ApiError } from '../../../../core/api/api'
import { PagedListBloc } from '../../../../core/paged-list-bloc'
import { wait } from '../../../../core/wait'
import {
  AppImage,
  Cell,
  EmptyState,
  ErrorState,
  GoneState,
  PagedList,
  PrimaryButton,
  PullToRefresh,
} from '../../../../design-system'
import { useText } from '../../../../l10n'
import type { Section } from '../section'
import styles from '../showcase.module.css'

const pageSize = 100
const totalRows = 3000

/** Creates a list in which every third page fails to load at the first attempt. */
function createLongList() {
  const failedPages = new Set<string>()
  return new PagedListBloc<number>({
    idOf: String,
    load: async (key) => {
      await wait(600)
      const start = Number(key)
      if (start % (3 * pageSize) === 2 * pageSize && !failedPages.has(key)) {
        failedPages.add(key)
        throw new ApiError('Away', 'offline')
      }
      return {
        items: Array.from({ length: pageSize }, (_, index) => start + index),
        totalCount: totalRows,
        hasNextPage: start + pageSize < totalRows,
        nextPageKey: String(start + pageSize),
      }
    },
  })
}

const renderRow = (row: number) => (
  <Cell icon={<AppImage src="/pictures/parts/3001/red.webp" alt="" width={24} height={24} />} value={row}>
    2 × 4
  </Cell>
)

export const lists: Section = {
  title: 'Lists',
  view: function Lists() {
    const t = useText()
    const [list] = useState(createLongList)
    return (
      <div className={styles.stack}>
        <div className={styles.window} data-testid="longList">
          <PullToRefresh onRefresh={() => list.refresh()}>
            <PagedList
              list={list}
              itemHeight={52}
              empty={<EmptyState icon="bulb-m-slim" text={t('Nothing here yet')} />}
            >
              {renderRow}
            </PagedList>
          </PullToRefresh>
        </div>
        <ErrorState compact onRetry={() => {}} />
        <ErrorState text={t('Failed to load leaderboard.')} onRetry={() => {}} />
        <GoneState />
        <EmptyState
          icon="like-m"
          text={t('This idea has no instructions yet')}
          action={<PrimaryButton size="s">{t('Take photo')}</PrimaryButton>}
        />
      </div>
    )
  },
}
