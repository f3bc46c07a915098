import type { RefObject } from 'react'
import type { OptimisticToggles } from '../../../../core/optimistic-toggles'
import { useOptimisticToggle, useStateOf } from '../../../../core/use-state-of'
import { IconButton, showErrorToast } from '../../../../design-system'
import { useText } from '../../../../l10n'
import { openLinkShareSheet } from '../../../share'
import styles from './idea-bar.module.css'
import type { IdeaPageBloc } from '../idea-page-bloc'
import { IdeaMenu } from './idea-menu'
import { CollapsingTitleBar } from './collapsing-title-bar'

interface IdeaBarProps {
  page: IdeaPageBloc
  saved: OptimisticToggles
  /** The page's heading. Once it has scrolled out of view, the bar shows the idea's name. */
  titleRef: RefObject<HTMLElement | null>
}

export function IdeaBar({ page, saved, titleRef }: IdeaBarProps) {
  const t = useText()
  const idea = useStateOf(page, (state) => state.idea)
  const isLoaded = useStateOf(page, ({ status }) => status === 'success')
  const isSaved = useOptimisticToggle(saved, idea?.id ?? '', idea?.isFavorite ?? false)

  // In ideas that users have submitted, `notes` is always a text, though it may be empty. In others it is
  // null.
  const isSubmitted = typeof idea?.notes === 'string'

  const share = () => {
    const link = page.shareLink(t('by'))
    if (!link) return
    page.analytics.shareTapped()
    void openLinkShareSheet(link)
  }
  const save = async () => {
    if (!(await page.saveTapped())) showErrorToast()
  }

  return (
    <CollapsingTitleBar name={idea?.name} titleRef={titleRef} isLoaded={isLoaded}>
      <IconButton icon="share-m" size={32} label={t('Share')} onClick={share} />
      <IconButton
        icon={isSaved ? 'saved-m' : 'save-m-grey'}
        size={32}
        label={t('Save')}
        aria-pressed={isSaved}
        className={isSaved ? styles.saved : undefined}
        onClick={() => void save()}
      />
      {idea && isSubmitted && <IdeaMenu page={page} idea={idea} />}
    </CollapsingTitleBar>
  )
}
