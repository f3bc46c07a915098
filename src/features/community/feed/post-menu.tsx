/*
 * Builds the action menu of a post and reports the chosen entry as a `PostAction`, leaving it to
 * the caller to carry it out. The entries for author and idea appear only if the post has them,
 * while sharing is offered for every post.
 */
import type { UserCraft } from '../../../core/models/user-craft'
import { AppImage, Cell, openActionMenu, Portrait } from '../../../design-system'
import { getText } from '../../../l10n'
import styles from './post-menu.module.css'

type PostAction = 'author' | 'idea' | 'share' | 'report'

/** Opens the menu of a post in the feed and returns the chosen action. */
export function openPostMenu({ author, idea }: UserCraft): Promise<PostAction | undefined> {
  // This runs from an event handler, outside rendering, where the `useText` hook isn't allowed.
  const t = getText()
  // Reporting is hidden on the user's own posts. A post without an author can still be reported,
  // because `!author?.isCurrentUser` is then true.
  return openActionMenu<PostAction>(
    (close) => (
      <>
        {author && (
          <Cell icon={<Portrait user={author} size={24} />} onClick={() => close('author')}>
            @{author.username}
          </Cell>
        )}
        {idea.id && (
          <Cell
            icon={<AppImage src={idea.imageUrl} alt="" width={24} height={24} className={styles.idea} />}
            onClick={() => close('idea')}
          >
            {idea.name}
          </Cell>
        )}
        <Cell icon="share-big-m" onClick={() => close('share')}>
          {t('Share')}
        </Cell>
        {!author?.isCurrentUser && (
          <Cell
            icon="report_m"
            data-testid="mediafeedContextMenuReportButton"
            onClick={() => close('report')}
          >
            {t('Report')}
          </Cell>
        )}
      </>
    ),
    { label: idea.name },
  )
}
