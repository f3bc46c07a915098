import { flagPreference } from '../storage/preferences'

/** Whether the user has ever solved a puzzle. Until then, the puzzles page explains how they work. */
export const didSolveFirstPuzzlePreference = flagPreference('didSolveFirstPuzzleKey')
