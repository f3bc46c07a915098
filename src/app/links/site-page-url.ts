import { sitePages } from './site-pages'

/** The page of our own site that a link names, whatever site it names; undefined when it is none that the server draws. */
export function toSitePageUrl(link: string, site: string): string | undefined {
  if (!URL.canParse(link)) return undefined
  const { pathname, search } = new URL(link)
  const page = pathname.replaceAll('/', '')
  return sitePages.includes(page) ? new URL(`/${page}${search}`, site).href : undefined
}
