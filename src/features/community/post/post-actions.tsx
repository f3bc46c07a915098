import type { UserCraft } from '../../../core/models/user-craft'
import type { Use } from '../../../core/services'
import { webAddress } from '../../../core/settings/app-config'
import { Cell, FinalCell, openActionMenu, worked } from '../../../design-system'
import { text } from '../../../l10n'
import { deleteCraft } from '../../photo'
import { fetchPostPhoto, openLinkShareSheet, openPictureShareSheet } from '../../share'

/** What these actions need. */
export type PostServices = Use<'api' | 'events' | 'config' | 'abuseReports'>

/** One's own photo goes out as a picture, another's as a link. */
export function sharePost({ api, config, events }: Use<'api' | 'config' | 'events'>, post: UserCraft): void {
  const { id, imageUrl, idea, author, reviewStatus } = post
  const t = text()
  const link = webAddress(config, 'posts', id)
  if (author?.isCurrentUser) {
    const photo = () => fetchPostPhoto(api, id)
    const build = { photo, events, title: idea.name, ideaImageUrl: idea.imageUrl }
    // Nobody else can open it yet.
    void openPictureShareSheet({ ...build, link: reviewStatus === 'APPROVED' ? link : null })
    return
  }
  const title = author?.username ? `${idea.name} ${t('by')} @${author.username}` : idea.name
  void openLinkShareSheet({ kind: 'photo', link, title, imageUrl })
}

/** Gives whether the post is gone. */
export function deletePost(services: Use<'api' | 'events'>, post: UserCraft): Promise<boolean> {
  return worked(deleteCraft(services, post.id))
}

/** What can be done with a post on its own page. */
export function openPostActions({ author, idea }: UserCraft): Promise<'delete' | 'report' | undefined> {
  const t = text()
  return openActionMenu<'delete' | 'report'>(
    (close) =>
      author?.isCurrentUser ? (
        <FinalCell icon="delete-m" tone="red" onClick={() => close('delete')}>
          {t('Delete photo')}
        </FinalCell>
      ) : (
        <Cell icon="report_m" data-testid="photoScreenReportButton" onClick={() => close('report')}>
          {t('Report')}
        </Cell>
      ),
    { label: idea.name },
  )
}
