import { useRef } from 'react'
import type { CatalogPart } from '../../../../core/models/catalog-part'
import type { IdeaSummary } from '../../../../core/models/idea'
import type { ScanMode } from '../../../../core/models/scan-mode'
import { useNavigator } from '../../../../core/navigation/navigator'
import { useStateOf } from '../../../../core/use-state-of'
import { ErrorState, Tabs } from '../../../../design-system'
import { type Text, useText } from '../../../../l10n'
import { AddPocketCard } from './add-pocket-card'
import type { IdeaPartsBloc, IdeaPartsState, PartsTab } from './idea-parts-bloc'
import styles from './idea-parts.module.css'
import { PartGroups } from './part-groups'

const foundTitles: Record<ScanMode, Text> = {
  single: 'In play',
  collection: 'In sets',
  multiscan: 'In pockets',
}

/** Lists the parts that the user has, and the missing ones. For some ideas, the parts are unknown. */
export function IdeaParts({ idea, parts }: { idea: IdeaSummary; parts: IdeaPartsBloc }) {
  const t = useText()
  if (idea.parts.length) return <ComparedParts parts={parts} />
  return <p className={styles.noPartList}>{t('Currently we don’t know the list of\nbricks in this set')}</p>
}

function ComparedParts({ parts }: { parts: IdeaPartsBloc }) {
  const t = useText()
  const state = useStateOf(parts)
  const { source, status, tab } = state
  const isEmpty = (name: PartsTab) => status === 'success' && !state[name].length
  const list = useRef<HTMLDivElement>(null)

  const choose = (chosen: PartsTab) => {
    parts.tabChosen(chosen)
    // Shows the chosen list from its beginning.
    if (list.current && list.current.getBoundingClientRect().top < 0) list.current.scrollIntoView()
  }

  return (
    <>
      {source && (
        <div className={styles.tabs} data-waiting={status !== 'success' || undefined}>
          <Tabs
            label={t('Parts')}
            tabs={[
              { name: 'found', title: t(foundTitles[source]), isEmpty: isEmpty('found') },
              { name: 'missing', title: t('Missing'), isEmpty: isEmpty('missing') },
            ]}
            chosen={tab}
            onChoose={choose}
          />
        </div>
      )}
      {status === 'error' ? (
        <ErrorState onRetry={() => parts.retry()} />
      ) : (
        <div ref={list} className={styles.list} data-shown={status === 'success' || undefined}>
          <PartsOfTab {...state} onAddPocket={() => parts.selectPocketsForIdeas()} />
        </div>
      )}
    </>
  )
}

interface PartsOfTabProps extends IdeaPartsState {
  onAddPocket: () => void
}

function PartsOfTab({ source, tab, found, missing, onAddPocket }: PartsOfTabProps) {
  const t = useText()
  const navigator = useNavigator()
  const showPockets = (part: CatalogPart) =>
    void navigator.push('/partScreen', { partNumber: part.partNumber, part })

  const parts = { found, missing }
  return (
    <>
      {tab === 'missing' && source && (
        <p className={styles.note}>
          {t(
            'Sometimes missing parts is not a big deal: they can be skipped or creatively replaced with something else!',
          )}
        </p>
      )}
      {tab === 'found' && source && (
        <p className={styles.note}>{t('Colors don’t matter: yours may look different')}</p>
      )}
      {!source && <h2 className={styles.heading}>{t('Parts of a build')}</h2>}
      <PartGroups
        parts={parts[tab]}
        amountOf={({ partNumber }) => amountLabel(partNumber, parts)}
        onTap={tab === 'found' && source === 'multiscan' ? showPockets : undefined}
        afterFirst={tab === 'missing' && source === 'multiscan' && <AddPocketCard onTap={onAddPocket} />}
      />
    </>
  )
}

/** Returns "3/6" if the user has three of six, and "×6" if they have none. */
function amountLabel(partNumber: string, parts: Readonly<Record<PartsTab, readonly CatalogPart[]>>): string {
  const count = (tab: PartsTab) => parts[tab].find((part) => part.partNumber === partNumber)?.quantity ?? 0
  const needed = count('found') + count('missing')
  return count('found') ? `${count('found')}/${needed}` : `×${needed}`
}
