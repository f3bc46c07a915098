import type { UserCraft } from '../../../core/models/user-craft'
import type { PickServices } from '../../../core/services'
import { webUrl } from '../../../core/settings/app-config'
import { Cell, DestructiveCell, openActionMenu, tryWithToast } from '../../../design-system'
import { getText } from '../../../l10n'
import { deleteCraft } from '../../photo'
import { fetchPostPhoto, openLinkShareSheet, openPictureShareSheet } from '../../share'

export type PostServices = PickServices<'api' | 'events' | 'config' | 'abuseReports'>

/** Shares the user's own photo as a picture, and other users' photos as a link. */
export function sharePost(
  { api, config, events }: PickServices<'api' | 'config' | 'events'>,
  post: UserCraft,
): void {
  const { id, imageUrl, idea, author, reviewStatus } = post
  const t = getText()
  const link = webUrl(config, 'posts', id)
  if (author?.isCurrentUser) {
    const loadPhoto = () => fetchPostPhoto(api, id)
    const build = { loadPhoto, events, title: idea.name, ideaImageUrl: idea.imageUrl }
    // The link works for other users only after the post is approved.
    void openPictureShareSheet({ ...build, link: reviewStatus === 'APPROVED' ? link : null })
    return
  }
  const title = author?.username ? `${idea.name} ${t('by')} @${author.username}` : idea.name
  void openLinkShareSheet({ kind: 'photo', link, title, imageUrl })
}

/** Returns whether the post was deleted. */
export function deletePost(services: PickServices<'api' | 'events'>, post: UserCraft): Promise<boolean> {
  return tryWithToast(deleteCraft(services, post.id))
}

/** Opens the menu of the post page. Returns the chosen action, or undefined if the user closes the menu. */
export function openPostActions({ author, idea }: UserCraft): Promise<'delete' | 'report' | undefined> {
  const t = getText()
  return openActionMenu<'delete' | 'report'>(
    (close) =>
      author?.isCurrentUser ? (
        <DestructiveCell icon="delete-m" tone="red" onClick={() => close('delete')}>
          {t('Delete photo')}
        </DestructiveCell>
      ) : (
        <Cell icon="report_m" data-testid="photoScreenReportButton" onClick={() => close('report')}>
          {t('Report')}
        </Cell>
      ),
    { label: idea.name },
  )
}
