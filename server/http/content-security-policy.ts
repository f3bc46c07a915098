import { createHash } from 'node:crypto'

/** Allows scripts only from our own server. Inline scripts of `page` are allowed by their hash. */
export function contentSecurityPolicy(page = ''): string {
  const inlineHashes = [...page.matchAll(/<script>([^]*?)<\/script>/g)].map(
    ([, script]) => `'sha256-${createHash('sha256').update(script!).digest('base64')}'`,
  )
  // `frame-ancestors`: the app shows some of our pages in a frame, but other sites must not.
  return `script-src ${["'self'", ...inlineHashes].join(' ')}; frame-ancestors 'self'; object-src 'none'; base-uri 'self'`
}
