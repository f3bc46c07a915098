import { throwUnlessApiError } from '../../../core/api/api'
import type { UserCraft } from '../../../core/models/user-craft'
import type { Use } from '../../../core/services'
import { webAddress } from '../../../core/settings/app-config'
import { Cell, openActionMenu, showToast } from '../../../design-system'
import { text } from '../../../l10n'
import { deleteCraft } from '../../photo'
import { openLinkShareSheet } from '../../share'

/** What these actions need. */
export type PostServices = Use<'api' | 'events' | 'config' | 'abuseReports'>

export function sharePost({ config }: Use<'config'>, post: UserCraft): void {
  const { id, imageUrl, idea, author } = post
  const title = author?.username ? `${idea.name} ${text()('by')} @${author.username}` : idea.name
  void openLinkShareSheet({ kind: 'photo', link: webAddress(config, 'posts', id), title, imageUrl })
}

/** Gives whether the post is gone. */
export async function deletePost(services: Use<'api' | 'events'>, post: UserCraft): Promise<boolean> {
  try {
    await deleteCraft(services, post.id)
    return true
  } catch (error) {
    throwUnlessApiError(error)
    showToast(text()('Something went wrong. Try again'))
    return false
  }
}

/** What can be done with a post on its own page. */
export function openPostActions({ author, idea }: UserCraft): Promise<'delete' | 'report' | undefined> {
  const t = text()
  return openActionMenu<'delete' | 'report'>(
    (close) =>
      author?.isCurrentUser ? (
        <Cell icon="delete-m" tone="red" onClick={() => close('delete')}>
          {t('Delete photo')}
        </Cell>
      ) : (
        <Cell icon="report_m" data-testid="photoScreenReportButton" onClick={() => close('report')}>
          {t('Report')}
        </Cell>
      ),
    { label: idea.name },
  )
}
