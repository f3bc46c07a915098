export { enterAccessCode } from './enter-access-code'
export { openDeveloperMenu } from './developer-menu'

declare module '../../core/navigation/route' {
  interface PageArguments {
    '/dev/showcase': ShowcaseArguments
  }
}

export interface ShowcaseArguments {
  /** Only the section with this title. */
  section?: string
}
