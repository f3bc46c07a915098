import { onChange } from '../../core/state-holder'
import type { SoundFeedbackService } from '../../platform/sound-feedback'
import type { InstructionsBloc } from './instructions-bloc'

/** Vibrates when a page is turned. The last page also plays a sound, once per visit. */
export function playInstructionSounds(sounds: SoundFeedbackService, instructions: InstructionsBloc): void {
  instructions.onClose(
    onChange(
      instructions,
      ({ status, currentPageIndex: page, isFinished }) =>
        status === 'success' ? { page, isFinished } : null,
      (now, before) => {
        if (!now || !before) return
        if (now.isFinished && !before.isFinished) sounds.playSoundEffect('posted', 'mediumImpact')
        else sounds.playHapticFeedback('selectionClick')
      },
    ),
  )
}
