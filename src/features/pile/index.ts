export { openMissingPartSheet } from './pick/missing-part-sheet'
export { openPartSheet, type PartPickerServices } from './pick/part-sheet'
export { TakenBricks } from './pick/taken-bricks'
