import type { OptimisticToggles } from '../../core/optimistic-toggles'
import type { IdeaItem } from '../../core/models/idea'
import { partsMatchLevel } from '../../core/models/parts-match'
import { useOptimisticToggle } from '../../core/use-state-of'
import { AppImage, Icon, Portrait, Pressable } from '../../design-system'
import { useText } from '../../l10n'
import styles from './idea-card.module.css'
import { MatchBars } from './match-bars'

interface IdeaFeedCardProps {
  idea: IdeaItem
  saved: OptimisticToggles
  onTap: (idea: IdeaItem) => void
}

/** Card for an idea in a grid, with a picture and with bars that show how many of its parts the user has. */
export function IdeaFeedCard({ idea, saved, onTap }: IdeaFeedCardProps) {
  const t = useText()
  const { name, imageUrl, author, partCount, userPartCount, isFeatured } = idea
  const isSaved = useOptimisticToggle(saved, idea.id, idea.isFavorite)
  const isInspiration = isFeatured && partsMatchLevel(partCount, userPartCount) < 5

  return (
    <Pressable className={styles.card} data-testid="ideasScreenIdeasList" onClick={() => onTap(idea)}>
      <span className={styles.name}>{name}</span>
      <AppImage src={imageUrl} alt="" className={styles.picture} data-testid="ideasFeedIdeaPic" />
      {author && (
        <span className={styles.author}>
          <Portrait user={author} size={18} />
          <span className={styles.username}>{author.username}</span>
        </span>
      )}
      <span className={styles.match}>
        {isInspiration ? (
          <span className={styles.inspiration}>{t('Inspiration')}</span>
        ) : (
          <>
            <span className={styles.count} aria-hidden>
              {partCount}
            </span>
            <span className="visually-hidden">{t('bricksCount', { count: partCount })}</span>
            <MatchBars idea={idea} size="s" />
          </>
        )}
        {isSaved && (
          <span className={styles.saved}>
            {t('Saved')}
            <Icon name="saved-m" size={16} className={styles.mark} />
          </span>
        )}
      </span>
    </Pressable>
  )
}
