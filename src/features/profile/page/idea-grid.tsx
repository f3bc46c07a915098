import { useCallback } from 'react'
import type { IdeaItem } from '../../../core/models/idea'
import { useNavigator } from '../../../core/navigation/navigator'
import { AppImage, EmptyState, Icon, PagedList, Pressable, PrimaryButton } from '../../../design-system'
import { useText } from '../../../l10n'
import type { ProfileContentBloc } from './content-bloc'
import emptyStyles from './empty-content.module.css'
import styles from './idea-grid.module.css'

interface IdeaGridProps {
  content: ProfileContentBloc
  count: number
  onSubmit: () => void
}

/** Ideas that the user has designed. The user's own profile also has a button to submit a new one. */
export function IdeaGrid({ content, count, onSubmit }: IdeaGridProps) {
  const t = useText()
  const navigator = useNavigator()
  const renderIdea = useCallback(
    (idea: IdeaItem) => (
      <Pressable
        className={styles.idea}
        data-testid="ideaCell"
        onClick={() => void navigator.push('/ideaDetail', { id: idea.id, source: 'profile', idea })}
      >
        <AppImage src={idea.imageUrl} alt="" placeholder className={styles.model} />
        <span className={styles.name}>{idea.name}</span>
        <BrickCount count={idea.partCount} />
      </Pressable>
    ),
    [navigator],
  )
  return (
    <>
      {content.isOwn && count > 0 && (
        <Pressable className={styles.submit} onClick={onSubmit}>
          <Icon name="submit-idea-m" />
          <span className={styles.submitText}>
            <span className={styles.submitTitle}>{t('Submit an idea')}</span>
            <span className={styles.submitHint}>{t('Let everyone give it a try')}</span>
          </span>
          <Icon name="arrow-right-m" colour="var(--icon)" />
        </Pressable>
      )}
      <div className={styles.ideas}>
        <PagedList
          list={content.ideas}
          columns={2}
          gap={16}
          itemHeight={240}
          empty={
            content.isOwn && (
              <EmptyState
                icon="submit-idea-xl"
                text={t('Submit your own building idea\nto\u00a0Stavlin, and let everyone\ngive it a try!')}
                action={
                  <PrimaryButton size="s" onClick={onSubmit}>
                    {t('Submit an idea')}
                  </PrimaryButton>
                }
                className={emptyStyles.state}
              />
            )
          }
        >
          {renderIdea}
        </PagedList>
      </div>
    </>
  )
}

function BrickCount({ count }: { count: number }) {
  const t = useText()
  return <span className={styles.parts}>{t('bricksCount', { count })}</span>
}
