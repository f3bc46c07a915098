import { ApiError, throwUnlessApiError } from '../../../core/api/api'
import type { PickServices } from '../../../core/services'
import { BlockUser, GetAbuseTags, ReportCraftAbuse } from '../operations.generated'

declare module '../../../core/services' {
  interface AppServices {
    readonly abuseReports: AbuseReportService
  }
}

/** A reason to choose from when reporting a post. */
export interface ReportReason {
  /** Identifies the reason on the server. */
  readonly name: string
  /** Text that the user sees, by language code. */
  readonly texts: Readonly<Record<string, string>>
}

/** Name of the reason that also blocks the author. */
export const blockReason = 'block_user'

export class AbuseReportService {
  #reasons: Promise<readonly ReportReason[]> | undefined

  constructor(private readonly services: PickServices<'api'>) {}

  /** Loads the reasons in advance. Errors are ignored, because opening the report dialog tries again. */
  preloadReasons(): void {
    void this.loadReasons().catch(throwUnlessApiError)
  }

  /** Loads the reasons once. After a failure, the next call tries again. */
  loadReasons(): Promise<readonly ReportReason[]> {
    this.#reasons ??= this.#fetchReasons().catch((error: unknown) => {
      this.#reasons = undefined
      throw error
    })
    return this.#reasons
  }

  async reportPost(postId: string, reason: ReportReason['name']): Promise<void> {
    const variables = { craft_id: postId, report_reason: reason }
    const { report_craft: result } = await this.services.api.request(ReportCraftAbuse, variables, {
      retryUnlessChanged: [postId],
    })
    if (!result?.success) throw new ApiError('The server has not accepted the report', 'refused')
  }

  async blockUser(userId: string): Promise<void> {
    const { block_user: result } = await this.services.api.request(
      BlockUser,
      { user_id: userId },
      { retryUnlessChanged: [userId] },
    )
    if (!result?.success) throw new ApiError('The server has not blocked the user', 'refused')
  }

  async #fetchReasons(): Promise<readonly ReportReason[]> {
    const { abuse_report_tags: tags } = await this.services.api.request(GetAbuseTags, {})
    const reasons = (tags?.tag_list ?? []).flatMap((tag) =>
      tag?.name ? { name: tag.name, texts: textsOf(tag.lang_mapping) } : [],
    )
    if (!reasons.length) throw new ApiError('The server returned no report reasons', 'refused')
    return reasons
  }
}

type Texts = readonly ({ readonly lang_code: string | null; readonly text: string | null } | null)[] | null

function textsOf(texts: Texts): Record<string, string> {
  return Object.fromEntries((texts ?? []).flatMap((entry) => [[entry?.lang_code ?? '', entry?.text ?? '']]))
}
