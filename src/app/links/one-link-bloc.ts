import type { AnalyticsService } from '../../core/analytics/analytics'
import { StateHolder } from '../../core/state-holder'
import type { LinkPayload } from './open-link'

/** A link that has opened the app. */
export interface IncomingLink {
  readonly link: string
  /**
   * The link's actual destination: a path on our site or an app link. Empty if `link` itself is the
   * destination.
   */
  readonly value: string
  /** All query parameters of the link, for analytics. */
  readonly parameters: Readonly<Record<string, string>>
}

interface OneLinkState {
  readonly pending: IncomingLink | null
  /** Whether the user came through a link that the app has followed. */
  readonly hasOpenedLink: boolean
}

/** Stores the link that has opened the app until the app is ready to follow it. */
export class OneLinkBloc extends StateHolder<OneLinkState> {
  constructor(
    private readonly analytics: Pick<AnalyticsService, 'logAnalyticsEvent'>,
    private readonly openLinks: (payload: LinkPayload) => void,
  ) {
    super({ pending: null, hasOpenedLink: false })
  }

  linkReceived(pending: IncomingLink): void {
    const parameters = Object.entries(pending.parameters).map(([key, value]) => [`param_${key}`, value])
    this.analytics.logAnalyticsEvent('deeplink_init_full', {
      status: 'FOUND',
      ...Object.fromEntries(parameters),
    })
    this.emit({ pending })
  }

  openPending(): void {
    const { pending } = this.state
    if (!pending) return
    this.emit({ pending: null, hasOpenedLink: true })
    this.openLinks(payloadOf(pending))
    this.analytics.logAnalyticsEvent('deeplink_opened', {
      deep_link: pending.link,
      deep_link_value: pending.value,
    })
  }
}

function payloadOf({ link, value }: IncomingLink): LinkPayload {
  if (!URL.canParse(value, link)) return {}
  const target = new URL(value, link)
  if (target.protocol === 'stavlin:') return { deep_link: target.href }
  return /^https?:$/.test(target.protocol) ? { universal_link: target.href } : {}
}
