import type { LinkPattern } from './match-link'
import { sitePages } from './site-pages'

export type LinkTarget =
  | 'profile'
  | 'publication'
  | 'idea'
  | 'ideaPhotos'
  | 'feed'
  | 'workshop'
  | 'me'
  | 'scanner'
  | 'scannerTip'
  | 'likes'
  | 'export'
  | 'sitePage'
  | 'showcase'

/** Links in the app's own scheme, such as "stavlin://ideas/7". */
export const appLinkPatterns: readonly LinkPattern<LinkTarget>[] = [
  { path: '/profile/:id', target: 'profile' },
  { path: '/publication/:id', target: 'publication' },
  { path: '/ideas/:id', target: 'idea' },
  { path: '/ideas/:id/photos', target: 'ideaPhotos' },
  { path: '/feed', target: 'feed' },
  { path: '/workshop', target: 'workshop' },
  { path: '/me', target: 'me' },
  { path: '/scanner', target: 'scanner' },
  { path: '/scanner/tip', target: 'scannerTip' },
  { path: '/likes', target: 'likes' },
  { path: '/export/:id', target: 'export' },
]

export const webLinkPatterns: readonly LinkPattern<LinkTarget>[] = [
  ...sitePages.map((page) => ({ path: `/${page}`, target: 'sitePage' }) as const),
  { path: '/dev/showcase', target: 'showcase' },
  { path: '/:id', target: 'profile' },
  { path: '/posts/:id', target: 'publication' },
  { path: '/ideas/:id', target: 'idea' },
  { path: '/ideas/:id/photos', target: 'ideaPhotos' },
  { path: '/export/:id', target: 'export' },
]
