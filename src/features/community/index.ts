import type {} from '../../core/navigation/route'

declare module '../../core/navigation/route' {
  interface PageArguments {
    '/feed': object
    '/likeScreen': object
    '/photoDetailedScreen': { id: string }
  }
}
