import type { AnalyticsService } from '../../core/analytics/analytics'
import { StateHolder } from '../../core/state-holder'
import type { LinkPayload } from './open-link'

/** A link that brought the user here, as the service that follows links reports it. */
export interface IncomingLink {
  readonly link: string
  /** What it should open, when that is more than the link itself: a path of our site or a link of the app. */
  readonly value: string
  /** All that came with it; only analytics cares. */
  readonly parameters: Readonly<Record<string, string>>
}

interface OneLinkState {
  readonly pending: IncomingLink | null
  /** The user came for something, and is there now. */
  readonly hasOpenedLink: boolean
}

/** Keeps a link that brought the user here until the app is ready to open it. */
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
