import { useRef, useState, type ReactNode } from 'react'
import type { OptimisticToggles } from '../../../core/optimistic-toggles'
import type { IdeaItem } from '../../../core/models/idea'
import type { ScanMode } from '../../../core/models/scan-mode'
import { useNavigator } from '../../../core/navigation/navigator'
import type { PageArguments } from '../../../core/navigation/route'
import { useStateOf } from '../../../core/use-state-of'
import { ErrorState, GoneState, Loader, findScrollParent } from '../../../design-system'
import { useText } from '../../../l10n'
import type { Follows } from '../../community'
import { PartsSourcePicker, type UserPartsDataBloc } from '../../parts-source'
import { BottomPanel } from './panel/bottom-panel'
import { BuildsOfSet } from './builds-of-set'
import { Gallery } from './head/gallery'
import { IdeaBar } from './head/idea-bar'
import { IdeaFacts } from './head/idea-facts'
import type { IdeaPageBloc } from './idea-page-bloc'
import { IdeaParts } from './parts/idea-parts'
import styles from './idea-page.module.css'
import { PhotosRow } from './photos-row'

interface IdeaPageProps {
  page: IdeaPageBloc
  userParts: UserPartsDataBloc
  saved: OptimisticToggles
  follows: Follows
  args: PageArguments['/ideaDetail']
}

/** Page of one idea: images, photos, found and missing parts, and a button to start building. */
export function IdeaPage({ page, userParts, saved, follows, args }: IdeaPageProps) {
  const navigator = useNavigator()
  const { status, idea } = useStateOf(page)
  const partsSource = useStateOf(page.parts, (state) => state.source)
  // If the idea was deleted, the page shows no source, because there is nothing to compare the bricks with.
  const source = status === 'gone' ? null : partsSource
  const [hadNoSource] = useState(!source)
  const titleRef = useRef<HTMLHeadingElement>(null)
  const isLoaded = status === 'success'

  const compareWith = (mode: ScanMode) => {
    findScrollParent(titleRef.current)?.scrollTo({ top: 0 })
    page.parts.sourceSelected(mode)
  }

  const startBuilding = () => {
    if (!idea) return
    page.startTapped()
    const { status: partsStatus, bricks } = page.parts.state
    void navigator.push('/builder', {
      ideaId: idea.id,
      source: args.source,
      idea,
      ...(source && { partsSource: source }),
      ...(partsStatus === 'success' && { userParts: bricks }),
    })
  }

  const openBuild = (build: IdeaItem) =>
    void navigator.push('/ideaDetail', {
      id: build.id,
      source: 'idea',
      idea: build,
      fromCollectionSets: args.fromCollectionSets,
    })

  return (
    <div className={styles.page} data-source={source ?? undefined} data-testid="ideaPageScreen">
      {source && (
        <PartsSourcePicker
          userParts={userParts}
          selected={source}
          onSelect={compareWith}
          isPinned
          slidesIn={hadNoSource}
        />
      )}
      <IdeaBar page={page} saved={saved} titleRef={titleRef} />
      {idea && (
        <>
          <Gallery idea={idea} previewUrl={args.idea?.imageUrl} />
          <IdeaFacts page={page} idea={idea} titleRef={titleRef} onStart={startBuilding} />
        </>
      )}
      {isLoaded && idea ? (
        <>
          {idea.notes && <p className={styles.notes}>{idea.notes}</p>}
          {!args.fromCollectionSets && <PhotosRow page={page} idea={idea} />}
          <BuildsOfSet builds={idea.children} onTap={openBuild} />
          <IdeaParts idea={idea} parts={page.parts} />
          <BottomPanel
            page={page}
            follows={follows}
            idea={idea}
            onStart={args.fromCollectionSets ? undefined : startBuilding}
          />
        </>
      ) : (
        <PageStatus page={page} />
      )}
    </div>
  )
}

/** Shown instead of the details while the idea is loading, after an error, and if the idea was deleted. */
function PageStatus({ page }: { page: IdeaPageBloc }): ReactNode {
  const t = useText()
  const status = useStateOf(page, (state) => state.status)
  if (status === 'gone') return <GoneState text={t('This idea is no longer here')} />
  if (status === 'error') return <ErrorState onRetry={() => void page.load()} />
  return <Loader placement="page" />
}
