import type { Tab } from '../core/navigation/navigator'
import type { PageArguments, PageName, RouteTable } from '../core/navigation/route'
import { coming } from './coming'
import type { Services } from './services'

/**
 * All pages of the app. What stands here is known from the start; the rest is loaded when a page is first opened, so
 * import a route from its own file, not from the feature's `index.ts`.
 */
export const routes: RouteTable<Services> = {
  '/workshop': coming('/workshop', 'Workshop'),
  '/ideas_feed': coming('/ideas_feed', 'Ideas'),
  '/puzzlesScreen': coming('/puzzlesScreen', 'Puzzles'),
  '/feed': coming('/feed', 'Feed'),
  '/userProfileScreen': coming('/userProfileScreen', 'Profile'),
  '/ideaDetail': coming('/ideaDetail', 'Ideas'),
  '/ideas_crafts_screen': coming('/ideas_crafts_screen', 'Ideas'),
  '/photoDetailedScreen': coming('/photoDetailedScreen', 'Feed'),
  '/likeScreen': coming('/likeScreen', 'Feed', { tab: 'network' }),
  '/scanner': coming('/scanner', 'Workshop', { transition: 'slide-up' }),
  '/dev/showcase': {
    load: () => import('../features/developer/showcase/showcase-page').then((module) => module.showcaseRoute),
  },
  '/webViewScreen': { load: () => import('./web-page').then((module) => module.webPageRoute) },
}

/** The first page of each tab. */
export const roots: Readonly<Record<Tab, { name: PageName; args: object }>> = {
  workshop: root('/workshop', {}),
  ideas: root('/ideas_feed', {}),
  puzzles: root('/puzzlesScreen', {}),
  network: root('/feed', {}),
  profile: root('/userProfileScreen', { source: 'profile' }),
}

function root<Name extends PageName>(name: Name, args: PageArguments[Name]) {
  return { name, args }
}
