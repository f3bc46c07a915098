import type { LinkPattern } from './match-link'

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

/** Links in the app's own scheme, "stavlin://ideas/7". */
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

/** The site's own pages come first: all other single words are names of users. */
export const webLinkPatterns: readonly LinkPattern<LinkTarget>[] = [
  { path: '/submit', target: 'sitePage' },
  { path: '/about', target: 'sitePage' },
  { path: '/eula', target: 'sitePage' },
  { path: '/privacy-policy', target: 'sitePage' },
  { path: '/errors', target: 'sitePage' },
  { path: '/classes', target: 'sitePage' },
  { path: '/dev/showcase', target: 'showcase' },
  { path: '/:id', target: 'profile' },
  { path: '/posts/:id', target: 'publication' },
  { path: '/ideas/:id', target: 'idea' },
  { path: '/ideas/:id/photos', target: 'ideaPhotos' },
  { path: '/export/:id', target: 'export' },
]
