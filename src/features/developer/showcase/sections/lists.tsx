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
const total = 3000

/** Every third further page fails at the first try. */
function longList() {
  const failed = new Set<string>()
  return new PagedListBloc<number>({
    idOf: String,
    load: async (key) => {
      await wait(600)
      const start = Number(key)
      if (start % (3 * pageSize) === 2 * pageSize && !failed.has(key)) {
        failed.add(key)
        throw new ApiError('Away', 'offline')
      }
      return {
        items: Array.from({ length: pageSize }, (_, index) => start + index),
        totalCount: total,
        hasNextPage: start + pageSize < total,
        nextPageKey: String(start + pageSize),
      }
    },
  })
}

const drawRow = (row: number) => (
  <Cell icon={<AppImage src="/pictures/parts/3001/red.webp" alt="" width={24} height={24} />} value={row}>
    2 × 4
  </Cell>
)

export const lists: Section = {
  title: 'Lists',
  view: function Lists() {
    const t = useText()
    const [list] = useState(longList)
    return (
      <div className={styles.stack}>
        <div className={styles.window} data-testid="longList">
          <PullToRefresh onRefresh={() => list.refresh()}>
            <PagedList
              list={list}
              itemHeight={52}
              empty={<EmptyState icon="bulb-m-slim" text={t('Nothing here yet')} />}
            >
              {drawRow}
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
