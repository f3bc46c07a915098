import { useCallback } from 'react'
import type { IdeaItem } from '../../../core/models/idea'
import { useNavigator } from '../../../core/navigation/navigator'
import { openScanner } from '../../../core/navigation/open-scanner'
import { useStateOf } from '../../../core/use-state-of'
import {
  AppImage,
  EmptyState,
  Mascot,
  mascotSteps,
  NothingFound,
  PagedList,
  Pressable,
  PrimaryButton,
  SearchField,
} from '../../../design-system'
import { useText } from '../../../l10n'
import type { IdeasSearchBloc } from './search-bloc'
import styles from './search-page.module.css'
import { Themes } from './themes'

/** Finds ideas and sets by name. */
export function IdeasSearchPage({ search }: { search: IdeasSearchBloc }) {
  const t = useText()
  const navigator = useNavigator()
  const query = useStateOf(search, (state) => state.query)
  const isSearching = useStateOf(search.results, ({ status }) => status === 'loading')

  return (
    <div data-testid="pmIdeaSearchPageScreen">
      <header className={styles.bar}>
        <div className={styles.field}>
          <SearchField
            value={query}
            placeholder={t('Search')}
            background="grey"
            focusOnMount={!query}
            isSearching={isSearching}
            onChange={(text) => search.queryChanged(text)}
          />
        </div>
        <Pressable className={styles.cancel} onClick={() => navigator.pop()}>
          {t('Cancel')}
        </Pressable>
      </header>
      {query.trim() ? (
        <Results search={search} />
      ) : (
        <>
          <div className={styles.hint} data-alone={!search.themes || undefined}>
            {!search.themes && <Mascot size={72} pose="up" animation={mascotSteps.lookUp} />}
            <p>{t('Search design by name or set number')}</p>
          </div>
          {search.themes && <Themes themes={search.themes} />}
        </>
      )}
    </div>
  )
}

function Results({ search }: { search: IdeasSearchBloc }) {
  const t = useText()
  const navigator = useNavigator()
  const count = useStateOf(search.results, ({ totalCount }) => totalCount)

  const renderResult = useCallback(
    (idea: IdeaItem) => {
      const open = () => {
        search.ideaTapped(idea)
        void navigator.push('/ideaDetail', { id: idea.id, source: 'search', idea })
      }
      return (
        <Pressable className={styles.result} onClick={open}>
          <AppImage src={idea.imageUrl} alt="" className={styles.picture} />
          <span className={styles.name}>{idea.name}</span>
        </Pressable>
      )
    },
    [search, navigator],
  )
  const emptyState = search.setsOnly ? (
    <EmptyState
      icon="empty_search_ic"
      text={t('You’ll find Stavlin’s own sets here. Bricks from any other box go into a pocket!')}
      action={
        <PrimaryButton
          icon="multiscan-data-source"
          onClick={() => openScanner(navigator, { mode: 'multiscan', source: 'search' })}
        >
          {t('Craft pocket')}
        </PrimaryButton>
      }
    />
  ) : (
    <NothingFound onClear={() => search.queryChanged('')} />
  )

  return (
    <div className={styles.results}>
      <div aria-live="polite">
        {count > 0 && (
          <p className={styles.count}>{t(search.setsOnly ? 'totalCount' : 'ideasCountTail', { count })}</p>
        )}
      </div>
      <PagedList list={search.results} columns={3} itemHeight={170} empty={emptyState}>
        {renderResult}
      </PagedList>
    </div>
  )
}
