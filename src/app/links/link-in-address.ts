import type { IncomingLink } from './one-link-bloc'

/**
 * The link with which the browser opened the app, if it was one. It stays in the address until it has been opened, so
 * that a reload doesn't lose it.
 */
export function linkInAddress({ href, pathname, searchParams }: URL): IncomingLink | undefined {
  const parameters = Object.fromEntries(searchParams)
  const value = parameters.deep_link_value ?? ''
  return pathname !== '/' || value ? { link: href, value, parameters } : undefined
}
