import { flagPreference } from '../storage/preferences'

/** Until then the puzzles explain themselves, and the first scan that brings some is remembered. */
export const didSolveFirstPuzzlePreference = flagPreference('didSolveFirstPuzzleKey')
