import { type ComponentType, useEffect } from 'react'
import { useStateOf } from '../../core/use-state-of'
import { ErrorState, Loader, Tabs } from '../../design-system'
import { useText } from '../../l10n'
import { setStatusBar } from '../../platform/screen'
import { hasParts, sourceTitles, type UserPartsDataBloc, waysToBuild, type WayToBuild } from '../parts-source'
import { QuickPlay } from './quick-play'
import type { WorkshopBloc } from './workshop-bloc'
import styles from './workshop-page.module.css'

export interface WorkshopPageProps {
  workshop: WorkshopBloc
  userParts: UserPartsDataBloc
}

const pages: Record<WayToBuild, ComponentType<WorkshopPageProps>> = { single: QuickPlay }

/** The home tab: what the user has to build with, and how to get more. */
export function WorkshopPage({ workshop, userParts }: WorkshopPageProps) {
  const t = useText()
  const way = useStateOf(workshop, (state) => state.way)
  const status = useStateOf(userParts, (state) => state.status)
  // Nothing may have become something since: only an answer says that there is nothing.
  const isKnown = useStateOf(userParts, ({ status, data }) => status === 'success' || hasParts(data, way))
  const Page = pages[way]
  useEffect(() => setStatusBar('#ccc4bc'), [])

  return (
    <div className={styles.workshop} data-testid="pmHomeScreen">
      <h1 className={styles.title}>{t('Workshop')}</h1>
      {waysToBuild.length > 1 && (
        <div className={styles.ways}>
          <Tabs
            look="pill"
            label={t('Workshop')}
            tabs={waysToBuild.map((name) => ({ name, title: t(sourceTitles[name]) }))}
            chosen={way}
            onChoose={(name) => userParts.workshopModeChanged(name)}
          />
        </div>
      )}
      {isKnown && status === 'error' && <ErrorState compact onRetry={() => void userParts.load()} />}
      {isKnown ? (
        <Page workshop={workshop} userParts={userParts} />
      ) : (
        <div className={styles.waiting}>
          {status === 'error' ? <ErrorState onRetry={() => void userParts.load()} /> : <Loader delay={300} />}
        </div>
      )}
    </div>
  )
}
