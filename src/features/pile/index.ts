export { openMissingPartSheet } from './pick/missing-part-sheet'
export { type OnTaken, openPartSheet, type PartPickerServices } from './pick/part-sheet'
