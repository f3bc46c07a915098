import type { AnalyticsService } from '../../core/analytics/analytics'
import { route } from '../../core/navigation/route'
import type { AppStatusBloc } from '../../core/settings/app-status-bloc'
import { onChange } from '../../core/state-holder'
import type { Preferences } from '../../core/storage/preferences'
import { type UserPartsDataBloc, workshopSourceName } from '../parts-source'
import type { SoundFeedbackService } from '../../platform/sound-feedback'
import type { InstructionsArguments } from '.'
import { InstructionsAnalytics } from './instructions-analytics'
import { InstructionsBloc, type InstructionsServices } from './instructions-bloc'
import { InstructionsPage } from './instructions-page'
import { soundInstructions } from './sounds'

interface InstructionsRouteServices extends InstructionsServices {
  readonly analytics: AnalyticsService
  readonly preferences: Preferences
  readonly sounds: SoundFeedbackService
  readonly status: AppStatusBloc
  readonly userParts: UserPartsDataBloc
}

export const instructionsRoute = route('/builder', {
  open: (services: InstructionsRouteServices, args: InstructionsArguments) => {
    const { analytics, preferences, sounds, status, userParts } = services
    const report = new InstructionsAnalytics({
      analytics,
      preferences,
      source: args.source,
      sourceName: (partCount) =>
        workshopSourceName({ ...userParts.state, selectedSource: args.partsSource ?? null }, partCount),
    })
    const instructions = new InstructionsBloc(services, report, args)
    soundInstructions(sounds, instructions)

    instructions.onClose(
      onChange(
        status,
        ({ visibility }) => visibility,
        (visibility) => visibility === 'background' && void instructions.instructionProgressSyncRequested(),
      ),
    )
    instructions.instructionsStarted()
    return { instructions }
  },
  page: InstructionsPage,
})
