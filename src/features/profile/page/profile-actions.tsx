import { loadStatusOf } from '../../../core/api/api'
import type { UserProfile } from '../../../core/models/user-profile'
import type { PickServices } from '../../../core/services'
import {
  type WithLoader,
  Cell,
  openActionMenu,
  portraitUrlOf,
  showErrorToast,
  showToast,
  tryWithToast,
} from '../../../design-system'
import { getText } from '../../../l10n'
import { openReportThanks } from '../../community'
import { openLinkShareSheet } from '../../share'
import type { ProfilePageBloc } from './profile-page-bloc'

export function shareProfile(page: ProfilePageBloc, user: UserProfile): void {
  page.shareTapped()
  void openLinkShareSheet({
    kind: 'profile',
    link: page.link,
    title: `@${user.username}`,
    imageUrl: portraitUrlOf(user),
  })
}

/** Opens the menu for blocking another user. Returns whether the user was blocked. */
export async function openUserActions(
  { abuseReports, events }: PickServices<'abuseReports' | 'events'>,
  { id, username }: UserProfile,
  withLoader: WithLoader,
): Promise<boolean> {
  const t = getText()
  const action = await openActionMenu<'block'>(
    (close) => (
      <Cell icon="block-m" onClick={() => close('block')}>
        {t('blockUserAction', { name: username })}
      </Cell>
    ),
    { label: `@${username}` },
  )
  if (!action) return false
  const showError = (error: unknown) => {
    if (loadStatusOf(error) !== 'gone') return showErrorToast(error)
    showToast(t('Deleted account'))
    events.send('UserHidden', { userId: id })
  }
  if (!(await withLoader(tryWithToast(abuseReports.blockUser(id), showError)))) return false
  await openReportThanks(username)
  events.send('UserHidden', { userId: id })
  return true
}
