import { openScanner } from '../../core/navigation/open-scanner'
import type { PickServices } from '../../core/services'
import { webUrl } from '../../core/settings/app-config'
import { analyticsSourceFromName } from '../../core/analytics/source'
import { closeOverlays } from '../../design-system'
import { openOutside } from '../../platform/open-outside'
import { appLinkPatterns, type LinkTarget, webLinkPatterns } from './link-tables'
import { type LinkParameters, matchLink } from './match-link'
import { toSitePageUrl } from './site-page-url'

type LinkServices = PickServices<'navigator' | 'config'> & {
  /** Offers to import the pockets that another user shares. */
  readonly showImportDialog: (exportId: string) => void
}

/** Links in a push message, or in the address that has opened the app. */
export interface LinkPayload {
  /** Address to open outside the app. */
  readonly click_link?: string
  /** Link in the app's own scheme. */
  readonly deep_link?: string
  /** Address on our site, such as that of an idea or a user. */
  readonly universal_link?: string
}

type OpenLink = (services: LinkServices, parameters: LinkParameters, link: URL) => void

const handlers: Record<LinkTarget, OpenLink> = {
  profile: ({ navigator }, { id }) => {
    const user = /^\d+$/.test(id!) ? { userId: id } : { username: id }
    void navigator.push('/userProfileScreen', { source: 'deeplink', ...user }, { tab: 'network' })
  },
  publication: ({ navigator }, { id }) =>
    void navigator.push('/photoDetailedScreen', { id: id! }, { tab: 'network' }),
  idea: ({ navigator }, { id, page_source }) => {
    const source = analyticsSourceFromName(page_source!)
    void navigator.push('/ideaDetail', { id: id!, source }, { tab: 'network' })
  },
  ideaPhotos: ({ navigator }, { id }) =>
    void navigator.push('/ideas_crafts_screen', { ideaId: id! }, { tab: 'network' }),
  feed: ({ navigator }) => navigator.selectTab('network'),
  workshop: ({ navigator }) => navigator.selectTab('workshop'),
  me: ({ navigator }) => navigator.selectTab('profile'),
  scanner: ({ navigator }) => openScanner(navigator, { source: 'deeplink' }),
  scannerTip: ({ navigator }) => openScanner(navigator, { source: 'deeplink', forceHowTo: true }),
  likes: ({ navigator }) => void navigator.push('/likeScreen', {}),
  export: ({ navigator, showImportDialog }, { id }) => {
    navigator.selectTab('workshop')
    showImportDialog(id!)
  },
  showcase: ({ navigator }, { section }) => void navigator.push('/dev/showcase', { section }),
  sitePage: ({ config }, _, { href }) => void openOutside(toSitePageUrl(href, webUrl(config))!),
}

/** Follows all links of the payload. Unknown links are ignored. */
export function openLinks(services: LinkServices, payload: LinkPayload): void {
  const { click_link, deep_link, universal_link } = payload
  if (click_link && !openOutside(click_link)) console.warn('Could not launch', click_link)
  if (deep_link) openAppLink(services, deep_link)
  if (universal_link) openWebLink(services, universal_link)
}

function openAppLink(services: LinkServices, text: string): void {
  const link = parse(text.replace(/^https?:\/\/stavlin/, 'stavlin:'))
  if (!link) return
  // Turns "stavlin://ideas/7" into "/ideas/7". Browsers split such links differently into `host` and
  // `pathname`: before version 130, Chrome found no host in them.
  const path = link.href.replace(/^stavlin:\/|[?#].*/g, '')
  open(services, link, matchLink(appLinkPatterns, path, link.searchParams))
}

function openWebLink(services: LinkServices, text: string): void {
  const link = parse(text)
  if (link) open(services, link, matchLink(webLinkPatterns, link.pathname, link.searchParams))
}

function open(services: LinkServices, link: URL, match: ReturnType<typeof matchLink<LinkTarget>>): void {
  if (!match || match.parameters.id === '') return
  closeOverlays()
  handlers[match.target](services, match.parameters, link)
}

function parse(text: string): URL | undefined {
  return URL.canParse(text) ? new URL(text) : undefined
}
