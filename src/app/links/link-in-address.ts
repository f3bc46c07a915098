import type { IncomingLink } from './one-link-bloc'

/**
 * Returns the link that has opened the app, if any. It stays in the address bar until the app has followed
 * it, so that a reload doesn't lose it.
 */
export function linkInAddress({ href, pathname, searchParams }: URL): IncomingLink | undefined {
  const parameters = Object.fromEntries(searchParams)
  const value = parameters.deep_link_value ?? ''
  return pathname !== '/' || value ? { link: href, value, parameters } : undefined
}
