export { openMissingPartSheet } from './pick/missing-part-sheet'
export { type OnTaken, openPartSheet, type PickServices } from './pick/part-sheet'
