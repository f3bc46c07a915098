import type { ReactNode } from 'react'
import type { AppServices } from '../services'
import type { StateHolder } from '../state-holder'
import type { Tab } from './navigator'

/**
 * What each page is opened with, by route name. A feature adds its own beside the route:
 *
 *     declare module '../../core/navigation/route' {
 *       interface PageArguments { '/scanner': ScannerArguments }
 *       interface PageResults { '/scanner': ScanOutcome }      // only when it gives one
 *     }
 */
// eslint-disable-next-line typescript/no-empty-object-type
export interface PageArguments {}
// eslint-disable-next-line typescript/no-empty-object-type
export interface PageResults {}

export type PageName = keyof PageArguments
export type PageResult<Name extends PageName> = Name extends keyof PageResults ? PageResults[Name] : void

export type Holders = Readonly<Record<string, StateHolder<object>>>

interface RouteDefinition<Name extends PageName, Props> {
  /**
   * Makes the page's state holders. They live as long as the page lies on its tab's stack, shown or not, and are
   * closed with it. Reactions to events and to other holders are wired up here and undone through `onClose`.
   */
  readonly open: (services: AppServices, args: PageArguments[Name]) => Omit<Props, 'args'>
  /** Gets the holders as props, and the arguments as `args`. */
  readonly page: ((props: Props) => ReactNode) &
    ((props: Omit<Props, 'args'> & { args: PageArguments[Name] }) => ReactNode)
}

export function route<Name extends PageName, Props>(
  name: Name,
  definition: RouteDefinition<Name, Props>,
): RouteDefinition<Name, Props> & { readonly name: Name } {
  return { name, ...definition }
}

/** How a page comes in: from the right, from below, or at once. */
export type PageTransition = 'slide' | 'slide-up' | 'none'

/** What is known of a page before its code has been loaded. */
interface RouteEntry<Name extends PageName> extends AnyRouteEntry {
  readonly load: () => Promise<LoadedRoute<Name>>
}

export type RouteTable = { readonly [Name in PageName]: RouteEntry<Name> }

interface LoadedRoute<Name extends PageName> extends AnyRoute {
  readonly name: Name
  readonly open: (services: AppServices, args: PageArguments[Name]) => Holders
}

/** A route and its entry where the name is only known at run time. Their types were checked in the table. */
export interface AnyRoute {
  readonly name: string
  readonly open: (services: never, args: never) => Holders
  readonly page: (props: never) => ReactNode
}

export interface AnyRouteEntry {
  readonly load: () => Promise<AnyRoute>
  /** 'slide' when absent. */
  readonly transition?: PageTransition
  /** What the page stands on, as a CSS background: there from the first moment, before its code has come. White when absent. */
  readonly background?: string
  /** The tab that the page always opens on. */
  readonly tab?: Tab
  /** Whether the tab bar floats over it; true when absent. */
  readonly hasTabBar?: boolean
  /** Milliseconds until the bar comes or goes. When absent it goes at once, and comes when the page below has settled. */
  readonly tabBarDelayMs?: number
}
