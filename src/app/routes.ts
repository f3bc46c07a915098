import type { Tab } from '../core/navigation/navigator'
import type { PageArguments, PageName, RouteTable } from '../core/navigation/route'
import { ideasFeedRoute } from '../features/ideas/feed/feed-route'

/**
 * All pages of the app, by topic. Their code is loaded when they are first opened. Therefore, import a route
 * from its own file, not from the feature's `index.ts`.
 */
export const routes: RouteTable = {
  // Workshop and scanner
  '/workshop': {
    background: 'var(--grey-4)',
    load: () => import('../features/workshop/workshop-route').then((module) => module.workshopRoute),
  },
  '/scanner': {
    background: 'var(--black)',
    transition: 'slide-up',
    hasTabBar: false,
    // The tab bar disappears only after the scanner has started to slide over it.
    tabBarDelayMs: 20,
    load: () => import('../features/scanner/scanner-route').then((module) => module.scannerRoute),
  },

  // Ideas and their instructions
  '/ideas_feed': {
    // Part of the main bundle, because the app opens on this page.
    load: async () => ideasFeedRoute,
  },
  '/ideasSearch': {
    load: () => import('../features/ideas/search/search-route').then((module) => module.ideasSearchRoute),
  },
  '/ideaDetail': {
    hasTabBar: false,
    load: () => import('../features/ideas/idea-page/idea-route').then((module) => module.ideaRoute),
  },
  '/ideas_crafts_screen': {
    load: () =>
      import('../features/ideas/photos-page/idea-photos-route').then((module) => module.ideaPhotosRoute),
  },
  '/builder': {
    background: 'var(--grey-4)',
    transition: 'slide-up',
    hasTabBar: false,
    load: () =>
      import('../features/instructions/instructions-route').then((module) => module.instructionsRoute),
  },

  // The bricks of a scan
  '/scan': {
    // The page looks like a bag with a dark opening at the top.
    background: 'linear-gradient(var(--ink-soft) calc(var(--inset-top) + 64px), var(--grey-2) 0)',
    hasTabBar: false,
    load: () => import('../features/pile/pile-page/pile-route').then((module) => module.pileRoute),
  },
  '/scanEdit': {
    background: 'var(--grey-4)',
    hasTabBar: false,
    load: () => import('../features/pile/review/review-route').then((module) => module.reviewRoute),
  },
  '/pocketEditSuccess': {
    background: 'var(--grey-4)',
    hasTabBar: false,
    load: () => import('../features/pile/review/done/done-route').then((module) => module.pocketDoneRoute),
  },
  '/partScreen': {
    load: () => import('../features/pile/part-page/part-route').then((module) => module.partRoute),
  },
  '/workshopParts': {
    load: () => import('../features/pile/my-parts/my-parts-route').then((module) => module.myPartsRoute),
  },

  // Pockets and sets
  '/scansFeed': {
    background: 'var(--grey-2)',
    hasTabBar: false,
    load: () => import('../features/pockets/list/pockets-route').then((module) => module.pocketsRoute),
  },
  '/pomHowTo': {
    transition: 'slide-up',
    hasTabBar: false,
    load: () =>
      import('../features/pockets/intro/pockets-intro-route').then((module) => module.pocketsIntroRoute),
  },
  collection_bricks: {
    load: () => import('../features/collection/collection-routes').then((module) => module.inventoryRoute),
  },
  '/collection_sets': {
    load: () => import('../features/collection/collection-routes').then((module) => module.ownSetsRoute),
  },
  '/collection_theme': {
    load: () => import('../features/collection/collection-routes').then((module) => module.themeRoute),
  },

  // Puzzles
  '/puzzlesScreen': {
    load: () => import('../features/puzzles/feed/feed-route').then((module) => module.puzzlesFeedRoute),
  },
  '/puzzleScreen': {
    background: 'var(--grey-4)',
    transition: 'slide-up',
    hasTabBar: false,
    load: () => import('../features/puzzles/play/puzzle-route').then((module) => module.puzzleRoute),
  },

  // Photos of finished builds
  '/takePuzzlePhotoScreen': {
    background: 'var(--black)',
    transition: 'slide-up',
    hasTabBar: false,
    load: () =>
      import('../features/puzzles/photo/puzzle-photo-route').then((module) => module.puzzlePhotoRoute),
  },
  '/takeCraftPhotoScreen': {
    background: 'var(--black)',
    transition: 'slide-up',
    hasTabBar: false,
    load: () => import('../features/photo/craft-photo-route').then((module) => module.craftPhotoRoute),
  },

  // Community
  '/feed': {
    load: () => import('../features/community/feed/feed-route').then((module) => module.feedRoute),
  },
  '/photoDetailedScreen': {
    load: () => import('../features/community/post/post-route').then((module) => module.postRoute),
  },
  '/photoFullScreen': {
    hasTabBar: false,
    load: () => import('../features/community/post/full-photo').then((module) => module.fullPhotoRoute),
  },
  '/likeScreen': {
    tab: 'network',
    tabBarDelayMs: 0,
    load: () => import('../features/community/news/news-route').then((module) => module.newsRoute),
  },
  '/leaderboard': {
    load: () =>
      import('../features/community/leaderboard/leaderboard-route').then((module) => module.leaderboardRoute),
  },
  '/followingScreen': {
    load: () =>
      import('../features/community/follow-lists/follow-lists-route').then(
        (module) => module.followListsRoute,
      ),
  },

  // Profile
  '/userProfileScreen': {
    tabBarDelayMs: 0,
    load: () => import('../features/profile/page/profile-route').then((module) => module.profileRoute),
  },
  '/profileEditScreen': {
    hasTabBar: false,
    load: () =>
      import('../features/profile/edit/edit-profile-route').then((module) => module.editProfileRoute),
  },

  // Account and settings
  '/settingsScreen': {
    hasTabBar: false,
    load: () => import('../features/account/settings-page').then((module) => module.settingsRoute),
  },
  '/accountScreenScreen': {
    hasTabBar: false,
    load: () => import('../features/account/account-page').then((module) => module.accountRoute),
  },
  '/aboutAppScreen': {
    hasTabBar: false,
    load: () => import('../features/account/about-page').then((module) => module.aboutRoute),
  },

  // Pages for testers
  '/devConfigScreen': {
    load: () => import('../features/developer/config-page').then((module) => module.devConfigRoute),
  },
  '/dev/showcase': {
    load: () => import('../features/developer/showcase/showcase-page').then((module) => module.showcaseRoute),
  },

  '/webViewScreen': {
    hasTabBar: false,
    load: () => import('./web-page').then((module) => module.webPageRoute),
  },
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
