export { openScanner } from './open-scanner'
export { showHowPocketsScanSheet } from './how-to/pockets-guide'
export { showHowToScanSheet, type TutorialPage, TutorialSheet } from './how-to/tutorial'
