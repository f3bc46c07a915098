import { createHash } from 'node:crypto'

/**
 * Allows only scripts from our own server, and the inline scripts of `page`, which are identified by their
 * hash.
 */
export function contentSecurityPolicy(page = ''): string {
  const inlineHashes = [...page.matchAll(/<script>([^]*?)<\/script>/g)].map(
    ([, script]) => `'sha256-${createHash('sha256').update(script!).digest('base64')}'`,
  )
  // `frame-ancestors`: the app shows some of our pages in a frame, but other sites must not.
  return `script-src ${["'self'", ...inlineHashes].join(' ')}; frame-ancestors 'self'; object-src 'none'; base-uri 'self'`
}
