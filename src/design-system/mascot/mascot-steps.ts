import type { MascotStep } from './mascot-animator'

/** Mascot animations that several screens share. */
export const mascotSteps = {
  /** Played when the user has to make a choice. */
  choiceStart: { intro: ['choice_01_start', 'choice_03_blink', 'choice_02_look_up'] },
  choiceEnd: { intro: ['choice_04_end', 'blink'] },
  scan: { intro: ['scan_01_start'], loop: ['scan_02_idle', 400, 'scan_03_change'] },
  blink: { loop: [5000, 'blink'] },
  lookUp: { loop: [5000, 'look_up', 'blink'] },
} satisfies Record<string, MascotStep>
