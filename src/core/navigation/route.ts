import type { ReactNode } from 'react'
import type { AppServices } from '../services'
import type { StateHolder } from '../state-holder'
import type { Tab } from './navigator'

/**
 * Arguments of each page, by route name. Each feature declares its own next to the route:
 *
 *     declare module '../../core/navigation/route' {
 *       interface PageArguments { '/scanner': ScannerArguments }
 *       interface PageResults { '/scanner': ScanOutcome }      // if the page returns a result
 *     }
 */
export interface PageArguments {}
export interface PageResults {}

export type PageName = keyof PageArguments
export type PageResult<Name extends PageName> = Name extends keyof PageResults ? PageResults[Name] : void

export type Holders = Readonly<Record<string, StateHolder<object>>>

interface RouteDefinition<Name extends PageName, Props> {
  /**
   * Creates the page's state holders. They are closed with the page, but stay open while it is hidden.
   * Subscribe to events and to other holders here, and unsubscribe with `onClose`.
   */
  readonly open: (services: AppServices, args: PageArguments[Name]) => Omit<Props, 'args'>
  /** Component that gets the holders as props, and the arguments as `args`. */
  readonly page: ((props: Props) => ReactNode) &
    ((props: Omit<Props, 'args'> & { args: PageArguments[Name] }) => ReactNode)
}

export function route<Name extends PageName, Props>(
  name: Name,
  definition: RouteDefinition<Name, Props>,
): RouteDefinition<Name, Props> & { readonly name: Name } {
  return { name, ...definition }
}

/** How a page appears: from the right, from below, or without an animation. */
export type PageTransition = 'slide' | 'slide-up' | 'none'

/** What is known about a page before its code has been loaded. */
interface RouteEntry<Name extends PageName> extends AnyRouteEntry {
  readonly load: () => Promise<LoadedRoute<Name>>
}

export type RouteTable = { readonly [Name in PageName]: RouteEntry<Name> }

interface LoadedRoute<Name extends PageName> extends AnyRoute {
  readonly name: Name
  readonly open: (services: AppServices, args: PageArguments[Name]) => Holders
}

/** A route whose name is only known at run time. `RouteTable` checks the exact types. */
export interface AnyRoute {
  readonly name: string
  readonly open: (services: never, args: never) => Holders
  readonly page: (props: never) => ReactNode
}

export interface AnyRouteEntry {
  readonly load: () => Promise<AnyRoute>
  /** Default: 'slide'. */
  readonly transition?: PageTransition
  /** CSS background, which is visible even before the page's code has loaded. Default: white. */
  readonly background?: string
  /** The tab on which the page always opens. Default: the current one. */
  readonly tab?: Tab
  /** Whether the tab bar is visible while the page is open. Default: true. */
  readonly hasTabBar?: boolean
  /** Delay before the tab bar appears or disappears. By default, only its appearance is delayed. */
  readonly tabBarDelayMs?: number
}
