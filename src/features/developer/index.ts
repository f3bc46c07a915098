export { enterAccessCode } from './enter-access-code'
export { openDeveloperMenu } from './developer-menu'
