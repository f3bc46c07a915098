import { route } from '../../../../core/navigation/route'
import type { PickServices } from '../../../../core/services'
import { StateHolder } from '../../../../core/state-holder'
import { PocketDonePage } from './done-page'

declare module '../../../../core/navigation/route' {
  interface PageArguments {
    /** Shown after the review of a new pocket. */
    '/pocketEditSuccess': { scanId: string }
  }
}

/** Logs what the user does after finishing a pocket. */
export class PocketDoneBloc extends StateHolder<object> {
  constructor(
    private readonly services: PickServices<'analytics'>,
    readonly scanId: string,
  ) {
    super({})
  }

  laterTapped(): void {
    this.services.analytics.logAnalyticsEvent('later_pocket_tapped', { state: 'success' })
  }

  oneMoreTapped(): void {
    this.services.analytics.logAnalyticsEvent('one_more_pocket_tapped')
  }
}

export const pocketDoneRoute = route('/pocketEditSuccess', {
  open: (services: PickServices<'analytics' | 'scans'>, { scanId }: { scanId: string }) => ({
    done: new PocketDoneBloc(services, scanId),
    scans: services.scans,
  }),
  page: PocketDonePage,
})
