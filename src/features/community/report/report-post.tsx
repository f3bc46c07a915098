import { failedStatus, throwUnlessApiError } from '../../../core/api/api'
import type { UserCraft } from '../../../core/models/user-craft'
import type { Use } from '../../../core/services'
import {
  AppImage,
  type BusyWith,
  Cell,
  Icon,
  MessageBlock,
  openActionMenu,
  showToast,
} from '../../../design-system'
import { shownLanguage, text } from '../../../l10n'
import { blockReason, type ReportReason } from './abuse-reports'
import parrot from './parrot.webp'
import styles from './report-post.module.css'

/** Asks what is wrong with a post and sends it; once the server has it, thanks the user. Gives whether it came so far. */
export async function reportPost(
  { abuseReports, events }: Use<'abuseReports' | 'events'>,
  post: UserCraft,
  busyWith: BusyWith,
): Promise<boolean> {
  let reason: ReportReason | undefined
  try {
    reason = await openReasons(post, await busyWith(abuseReports.loadReasons()))
    if (!reason) return false
    await busyWith(abuseReports.reportPost(post.id, reason.name))
  } catch (error) {
    throwUnlessApiError(error)
    const isGone = failedStatus(error) === 'gone'
    showToast(text()(isGone ? 'This photo is no longer here' : 'Something went wrong. Try again'))
    if (isGone) events.send('CraftHidden', { id: post.id })
    return false
  }
  const blocked = reason.name === blockReason ? post.author : null
  await openReportThanks(blocked?.username)
  if (blocked) events.send('UserHidden', { userId: blocked.id })
  else events.send('CraftHidden', { id: post.id })
  return true
}

function openReasons(
  { imageUrl, author }: UserCraft,
  reasons: readonly ReportReason[],
): Promise<ReportReason | undefined> {
  const t = text()
  return openActionMenu<ReportReason>(
    (close) =>
      reasons.map((reason) => (
        <Cell key={reason.name} data-testid="reportReasonCell" onClick={() => close(reason)}>
          {reason.name === blockReason
            ? t('blockUserAction', { name: author?.username ?? '' })
            : (reason.texts[shownLanguage()] ?? reason.texts.en)}
        </Cell>
      )),
    {
      label: t('Report'),
      testId: 'reportReasonsBottomMenu',
      header: (
        <MessageBlock
          picture={
            <span className={styles.photo}>
              <AppImage src={imageUrl} alt="" fit="cover" className={styles.picture} />
              <span className={styles.mark}>
                <Icon name="kirpich_s" />
              </span>
            </span>
          }
          title={t("What's wrong with this photo?")}
          text={t("We'll remove this photo from your feed\nand send it for review")}
        />
      ),
    },
  )
}

/** Closes a report: thanks, or whom the user won't meet again. */
export async function openReportThanks(blockedName?: string): Promise<void> {
  const t = text()
  await openActionMenu(() => null, {
    label: t('Report'),
    closeLabel: t('Close'),
    header: (
      <MessageBlock
        picture={<AppImage src={parrot} alt="" width={88} height={88} />}
        title={
          blockedName ? t('userBlockedNotice', { name: blockedName }) : t('Thank you for letting us know!')
        }
        text={
          blockedName
            ? t("You will no longer see this user's profile, their posted photos, or any other content")
            : t("We'll take a look at this photo and pay attention to its author")
        }
      />
    ),
  })
}
