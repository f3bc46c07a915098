import { LoadedBloc } from '../../core/loaded'
import { route } from '../../core/navigation/route'
import { workshopSourceName } from '../parts-source'
import { fetchOwnPhoto } from '../photo'
import { InstructionsAnalytics } from './instructions-analytics'
import { type InstructionsArguments, InstructionsBloc } from './instructions-bloc'
import { InstructionsPage } from './instructions-page'
import { PocketPicks } from './parts/pocket-picks'
import { soundInstructions } from './sounds'

declare module '../../core/navigation/route' {
  interface PageArguments {
    '/builder': InstructionsArguments
  }
  interface PageResults {
    /** The page on which the user left, counted from 0. Whoever presses Back tells it by `InstructionPageChanged` only. */
    '/builder': number
  }
}

export const instructionsRoute = route('/builder', {
  open: (services, args) => {
    const { events, analytics, preferences, sounds, status, userParts } = services
    const report = new InstructionsAnalytics({
      analytics,
      preferences,
      source: args.source,
      sourceName: (partCount) =>
        workshopSourceName({ ...userParts.state, selectedSource: args.partsSource ?? null }, partCount),
    })
    const instructions = new InstructionsBloc(services, report, args)
    soundInstructions(sounds, instructions)

    instructions.onClose(status.onPutAway(() => void instructions.instructionProgressSyncRequested()))
    instructions.instructionsStarted()

    const ownPhoto = new LoadedBloc(events, () => fetchOwnPhoto(services, args.ideaId))
    ownPhoto.onClose(events.on('UserCraftsChanged', () => void ownPhoto.load()))
    // Once it is through its review it has a link.
    ownPhoto.onClose(
      events.on('CraftsTold', ({ posts }) => {
        const known = ownPhoto.state.data?.craft
        const now = posts.find(({ id }) => id === known?.id)
        if (now && now.reviewStatus !== known?.reviewStatus) void ownPhoto.load()
      }),
    )
    return { instructions, ownPhoto, userParts, picks: new PocketPicks(services, instructions) }
  },
  page: InstructionsPage,
})
