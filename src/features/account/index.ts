export { openSignIn } from './sign-in-sheet'

declare module '../../core/navigation/route' {
  interface PageArguments {
    '/settingsScreen': object
    '/accountScreenScreen': object
    '/aboutAppScreen': object
  }
}
