import { sitePages } from './site-pages'

/**
 * If the link leads to a page that the server renders itself, returns its address on our site, even if the
 * link has another host. Otherwise returns undefined.
 */
export function toSitePageUrl(link: string, site: string): string | undefined {
  if (!URL.canParse(link)) return undefined
  const { pathname, search } = new URL(link)
  const page = pathname.replaceAll('/', '')
  return sitePages.includes(page) ? new URL(`/${page}${search}`, site).href : undefined
}
