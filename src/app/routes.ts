import type { Tab } from '../core/navigation/navigator'
import type { PageArguments, PageName, RouteTable } from '../core/navigation/route'
import { comingPage, comingTab } from './coming'
import type { Services } from './services'

/**
 * All pages of the app. What stands here is known from the start; the rest is loaded when a page is first opened, so
 * import a route from its own file, not from the feature's `index.ts`.
 */
export const routes: RouteTable<Services> = {
  '/workshop': {
    load: () => import('../features/workshop/workshop-route').then((module) => module.workshopRoute),
  },
  '/ideas_feed': {
    load: () => import('../features/ideas/feed/feed-route').then((module) => module.ideasFeedRoute),
  },
  '/ideasSearch': {
    load: () => import('../features/ideas/search/search-route').then((module) => module.ideasSearchRoute),
  },
  '/puzzlesScreen': comingTab('/puzzlesScreen', 'Puzzles'),
  '/feed': comingTab('/feed', 'Feed'),
  '/userProfileScreen': comingTab('/userProfileScreen', 'Profile'),
  '/ideaDetail': {
    load: () => import('../features/ideas/idea-page/idea-route').then((module) => module.ideaRoute),
  },
  '/ideas_crafts_screen': {
    load: () =>
      import('../features/ideas/photos-page/idea-photos-route').then((module) => module.ideaPhotosRoute),
  },
  '/photoDetailedScreen': comingPage('/photoDetailedScreen', 'Feed'),
  '/likeScreen': comingPage('/likeScreen', 'Feed', { tab: 'network' }),
  '/scanner': {
    transition: 'slide-up',
    load: () => import('../features/scanner/scanner-route').then((module) => module.scannerRoute),
  },
  '/builder': {
    transition: 'slide-up',
    load: () =>
      import('../features/instructions/instructions-route').then((module) => module.instructionsRoute),
  },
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
