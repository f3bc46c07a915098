import type {} from '../../core/navigation/route'

declare module '../../core/navigation/route' {
  interface PageArguments {
    '/puzzlesScreen': object
  }
}
