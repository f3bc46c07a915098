import { type ReactNode, useCallback } from 'react'
import type { AnalyticsSource } from '../../core/analytics/source'
import type { OptimisticToggles } from '../../core/optimistic-toggles'
import type { IdeaItem } from '../../core/models/idea'
import { useNavigator } from '../../core/navigation/navigator'
import type { PagedListBloc } from '../../core/paged-list-bloc'
import { EmptyState, PagedList, PrimaryButton, PullToRefresh, TopBar } from '../../design-system'
import { catalogueName, useText } from '../../l10n'
import { IdeaFeedCard } from '../ideas'
import styles from './sets-page.module.css'

interface SetsProps {
  sets: PagedListBloc<IdeaItem>
  /** Which ideas the user has saved. Sets are ideas too. */
  saved: OptimisticToggles
}

export function OwnSetsPage({ sets, saved }: SetsProps) {
  const t = useText()
  const navigator = useNavigator()
  const emptyState = (
    <EmptyState
      icon="box-m"
      text={t('Here will be your collection: sets and bricks from them')}
      action={
        <PrimaryButton
          icon="collection-data-source"
          onClick={() => void navigator.push('/ideasSearch', { setsOnly: true })}
        >
          {t('Add set')}
        </PrimaryButton>
      }
    />
  )
  return (
    <SetsPage title={t('My sets')}>
      <PullToRefresh onRefresh={() => sets.refresh()}>
        <SetsGrid sets={sets} saved={saved} source="collection_sets" empty={emptyState} />
      </PullToRefresh>
    </SetsPage>
  )
}

/** Shows all sets of a theme, so that the user can add those they own. */
export function ThemePage({ sets, saved, args: { name } }: SetsProps & { args: { name: string } }) {
  const t = useText()
  return (
    <SetsPage title={catalogueName(t, name)}>
      <SetsGrid
        sets={sets}
        saved={saved}
        source="collection_theme"
        empty={<EmptyState icon="box-m" text={t('Nothing found')} />}
      />
    </SetsPage>
  )
}

function SetsPage({ title, children }: { title: string; children: ReactNode }) {
  const navigator = useNavigator()
  return (
    <div className={styles.page}>
      <TopBar title={title} onBack={() => navigator.pop()} className={styles.bar} />
      {children}
    </div>
  )
}

interface SetsGridProps extends SetsProps {
  source: AnalyticsSource
  empty: ReactNode
}

function SetsGrid({ sets, saved, source, empty }: SetsGridProps) {
  const navigator = useNavigator()
  const openSet = useCallback(
    (idea: IdeaItem) =>
      void navigator.push('/ideaDetail', { id: idea.id, source, idea, fromCollectionSets: true }),
    [navigator, source],
  )
  const renderSet = useCallback(
    (idea: IdeaItem) => <IdeaFeedCard idea={idea} saved={saved} onTap={openSet} />,
    [saved, openSet],
  )
  return (
    <div className={styles.sets}>
      <PagedList list={sets} columns={2} gap={1} itemHeight={308} empty={empty}>
        {renderSet}
      </PagedList>
    </div>
  )
}
