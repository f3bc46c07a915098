export { verifyDeveloperAccessCode } from './access-code'
export { openDeveloperMenu } from './developer-menu'
export { openTextEntry } from './text-entry'

declare module '../../core/navigation/route' {
  interface PageArguments {
    '/dev/showcase': ShowcaseArguments
  }
}

export interface ShowcaseArguments {
  /** Only the section with this title. */
  section?: string
}
