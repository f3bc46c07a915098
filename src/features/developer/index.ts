export { enterAccessCode } from './enter-access-code'
export { openDeveloperMenu } from './developer-menu'

declare module '../../core/navigation/route' {
  interface PageArguments {
    '/dev/showcase': ShowcaseArguments
  }
}

export interface ShowcaseArguments {
  /** Title of the only section to show; all sections by default. */
  section?: string
}
