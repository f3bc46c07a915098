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
import { shownLanguage, text, type Text } from '../../../l10n'
import { blockReason, type ReportReason } from './abuse-reports'
import parrot from './parrot.webp'
import styles from './report-post.module.css'

type Services = Use<'abuseReports' | 'events'>

/** What somebody else shows. */
interface Reported extends Pick<UserCraft, 'imageUrl' | 'author'> {
  readonly send: (reason: string) => Promise<void>
  /** It is to go from the user's sight. */
  readonly hide: () => void
  readonly question: Text
  readonly promise: Text
  readonly gone: Text
}

export function reportPost(services: Services, post: UserCraft, busyWith: BusyWith): Promise<boolean> {
  const { abuseReports, events } = services
  const { id, imageUrl, author } = post
  const reported: Reported = {
    imageUrl,
    author,
    send: (reason) => abuseReports.reportPost(id, reason),
    hide: () => events.send('CraftHidden', { id }),
    question: "What's wrong with this photo?",
    promise: "You won't see this photo any more",
    gone: 'This photo is no longer here',
  }
  return report(services, reported, busyWith)
}

/** Asks what is wrong and sends it; once the server has it, thanks the user. Gives whether it came so far. */
export async function report(
  { abuseReports, events }: Services,
  reported: Reported,
  busyWith: BusyWith,
): Promise<boolean> {
  let reason: ReportReason | undefined
  try {
    reason = await openReasons(reported, await busyWith(abuseReports.loadReasons()))
    if (!reason) return false
    await busyWith(reported.send(reason.name))
  } catch (error) {
    throwUnlessApiError(error)
    const isGone = failedStatus(error) === 'gone'
    showToast(text()(isGone ? reported.gone : 'Something went wrong. Try again'))
    if (isGone) reported.hide()
    return false
  }
  const blocked = reason.name === blockReason ? reported.author : null
  await openReportThanks(blocked?.username)
  if (blocked) events.send('UserHidden', { userId: blocked.id })
  reported.hide()
  return true
}

function openReasons(
  { imageUrl, author, question, promise }: Reported,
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
          title={t(question)}
          text={t(promise)}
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
            : t('Whoever runs this server can read your report')
        }
      />
    ),
  })
}
