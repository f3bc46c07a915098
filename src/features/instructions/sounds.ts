import { onChange } from '../../core/state-holder'
import type { SoundFeedbackService } from '../../platform/sound-feedback'
import { type InstructionsBloc, isAtEnd } from './instructions-bloc'

/** A page that turns can be felt; the last one is heard too, once a visit. */
export function soundInstructions(sounds: SoundFeedbackService, instructions: InstructionsBloc): void {
  let isCelebrated = false
  instructions.onClose(
    onChange(
      instructions,
      ({ status, currentPageIndex }) => (status === 'success' ? currentPageIndex : undefined),
      (_page, before) => {
        if (before === undefined) return
        if (isCelebrated || !isAtEnd(instructions.state)) return sounds.playHapticFeedback('selectionClick')
        isCelebrated = true
        sounds.playSoundEffect('posted', 'mediumImpact')
      },
    ),
  )
}
