import { createHash } from 'node:crypto'

/** Scripts come from our own files alone; one that stands in the page itself is known by its hash. */
export function contentPolicy(page = ''): string {
  const inline = [...page.matchAll(/<script>([^]*?)<\/script>/g)].map(
    ([, script]) => `'sha256-${createHash('sha256').update(script!).digest('base64')}'`,
  )
  // Our own pages are shown inside the app, no one else may frame them.
  return `script-src ${["'self'", ...inline].join(' ')}; frame-ancestors 'self'; object-src 'none'; base-uri 'self'`
}
