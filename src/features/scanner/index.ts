export { showHowPocketsScanSheet } from './how-to/pockets-guide'
export { showHowToScanSheet } from './how-to/tutorial'
