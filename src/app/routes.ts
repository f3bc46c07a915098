import type { Tab } from '../core/navigation/navigator'
import type { RouteTable } from '../core/navigation/route'
import type { Services } from './services'

declare module '../core/navigation/route' {
  interface PageArguments {
    '/coming': { tab: Tab }
  }
}

/** All pages of the app. Their code is loaded when they are first opened. */
export const routes: RouteTable<Services> = {
  '/coming': { load: () => import('./shell/coming-page').then((module) => module.comingRoute) },
}

/** The first page of each tab. */
export const roots = {
  workshop: { name: '/coming', args: { tab: 'workshop' } },
  ideas: { name: '/coming', args: { tab: 'ideas' } },
  puzzles: { name: '/coming', args: { tab: 'puzzles' } },
  network: { name: '/coming', args: { tab: 'network' } },
  profile: { name: '/coming', args: { tab: 'profile' } },
} as const
