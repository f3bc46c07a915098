import type { MascotStep } from './mascot-animator'

/** What the mascot does in the stories that several screens tell. */
export const mascotSteps = {
  /** The user has a choice to make. */
  choiceStart: { intro: ['choice_01_start', 'choice_03_blink', 'choice_02_look_up'] },
  choiceEnd: { intro: ['choice_04_end', 'blink'] },
  scan: { intro: ['scan_01_start'], loop: ['scan_02_idle', 400, 'scan_03_change'] },
  /** Between the steps of a story. */
  blink: { loop: [5000, 'blink'] },
  lookUp: { loop: [5000, 'look_up', 'blink'] },
} satisfies Record<string, MascotStep>
