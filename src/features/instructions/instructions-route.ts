import { route } from '../../core/navigation/route'
import { workshopSourceName } from '../parts-source'
import { OwnPhotoBloc } from '../photo'
import { InstructionsAnalytics } from './instructions-analytics'
import { type InstructionsArguments, InstructionsBloc } from './instructions-bloc'
import { InstructionsPage } from './instructions-page'
import { PocketPicker } from './parts/pocket-picker'
import { playInstructionSounds } from './sounds'

declare module '../../core/navigation/route' {
  interface PageArguments {
    '/builder': InstructionsArguments
  }
  interface PageResults {
    /**
     * Index of the page that was open when the user tapped the back button of the app. The browser's Back
     * returns no result.
     */
    '/builder': number
  }
}

export const instructionsRoute = route('/builder', {
  open: (services, args) => {
    const { analytics, preferences, sounds, status, userParts } = services
    const instructionsAnalytics = new InstructionsAnalytics({
      analytics,
      preferences,
      source: args.source,
      sourceName: (partCount) =>
        workshopSourceName({ ...userParts.state, selectedSource: args.partsSource ?? null }, partCount),
    })
    const instructions = new InstructionsBloc(services, instructionsAnalytics, args)
    playInstructionSounds(sounds, instructions)

    instructions.onClose(status.onBackground(() => void instructions.instructionProgressSyncRequested()))
    instructions.instructionsStarted()

    const ownPhoto = new OwnPhotoBloc(services, args.ideaId)
    return { instructions, ownPhoto, userParts, pocketPicker: new PocketPicker(services, instructions) }
  },
  page: InstructionsPage,
})
