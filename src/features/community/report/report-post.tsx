import { loadStatusOf, throwUnlessApiError } from '../../../core/api/api'
import type { UserCraft } from '../../../core/models/user-craft'
import type { PickServices } from '../../../core/services'
import {
  AppImage,
  type WithLoader,
  Cell,
  Icon,
  MessageBlock,
  openActionMenu,
  showToast,
} from '../../../design-system'
import { currentLanguage, getText, type Text } from '../../../l10n'
import { blockReason, type ReportReason } from './abuse-reports'
import parrot from './parrot.webp'
import styles from './report-post.module.css'

type Services = PickServices<'abuseReports' | 'events'>

/** Another user's post or idea that is being reported. */
interface ReportTarget extends Pick<UserCraft, 'imageUrl' | 'author'> {
  readonly send: (reason: string) => Promise<void>
  /** Removes the reported content from all pages. */
  readonly hide: () => void
  readonly question: Text
  readonly hiddenNotice: Text
  readonly goneNotice: Text
}

export function reportPost(services: Services, post: UserCraft, withLoader: WithLoader): Promise<boolean> {
  const { abuseReports, events } = services
  const { id, imageUrl, author } = post
  const target: ReportTarget = {
    imageUrl,
    author,
    send: (reason) => abuseReports.reportPost(id, reason),
    hide: () => events.send('CraftHidden', { id }),
    question: "What's wrong with this photo?",
    hiddenNotice: "You won't see this photo any more",
    goneNotice: 'This photo is no longer here',
  }
  return openReportDialog(services, target, withLoader)
}

/** Asks for the reason, sends the report and thanks the user. Returns whether the report was sent. */
export async function openReportDialog(
  { abuseReports, events }: Services,
  target: ReportTarget,
  withLoader: WithLoader,
): Promise<boolean> {
  let reason: ReportReason | undefined
  try {
    reason = await openReasonMenu(target, await withLoader(abuseReports.loadReasons()))
    if (!reason) return false
    await withLoader(target.send(reason.name))
  } catch (error) {
    throwUnlessApiError(error)
    const isGone = loadStatusOf(error) === 'gone'
    showToast(getText()(isGone ? target.goneNotice : 'Something went wrong. Try again'))
    if (isGone) target.hide()
    return false
  }
  const blocked = reason.name === blockReason ? target.author : null
  await openReportThanks(blocked?.username)
  if (blocked) events.send('UserHidden', { userId: blocked.id })
  target.hide()
  return true
}

function openReasonMenu(
  { imageUrl, author, question, hiddenNotice }: ReportTarget,
  reasons: readonly ReportReason[],
): Promise<ReportReason | undefined> {
  const t = getText()
  return openActionMenu<ReportReason>(
    (close) =>
      reasons.map((reason) => (
        <Cell key={reason.name} data-testid="reportReasonCell" onClick={() => close(reason)}>
          {reason.name === blockReason
            ? t('blockUserAction', { name: author?.username ?? '' })
            : (reason.texts[currentLanguage()] ?? reason.texts.en)}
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
              <span className={styles.badge}>
                <Icon name="kirpich_s" />
              </span>
            </span>
          }
          title={t(question)}
          text={t(hiddenNotice)}
        />
      ),
    },
  )
}

/** Thanks the user for the report, or confirms that the author is blocked. */
export async function openReportThanks(blockedName?: string): Promise<void> {
  const t = getText()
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
