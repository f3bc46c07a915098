import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { HttpError } from '../../http/errors'
import type { Route } from '../../http/router'

const resolve = createRequire(import.meta.url).resolve
const fontFolders: Record<string, string> = {
  inter: dirname(resolve('@fontsource-variable/inter/opsz.css')),
  'geist-mono': dirname(resolve('@fontsource-variable/geist-mono/wght.css')),
}

/** Styles and scripts of the pages. The styles include the tokens and fonts of the app. */
const siteFiles: Record<string, { type: string; parts: (string | URL)[] }> = {
  'site.css': {
    type: 'text/css; charset=utf-8',
    parts: [
      '../../../src/design-system/tokens/tokens.css',
      '../../../src/design-system/tokens/base.css',
      './site.css',
    ],
  },
  'forms.js': { type: 'text/javascript; charset=utf-8', parts: ['./forms.js'] },
  'signed-in.js': { type: 'text/javascript; charset=utf-8', parts: ['./signed-in.js'] },
}

export const siteRoutes: Route[] = [
  {
    path: '/site/:file',
    handle: async (_request, _services, { file }) => {
      const found = Object.hasOwn(siteFiles, file!) ? siteFiles[file!] : undefined
      if (!found) throw new HttpError(404, 'NOT_FOUND', 'There is no such file')
      const parts = await Promise.all(
        found.parts.map((part) => readFile(new URL(part, import.meta.url), 'utf8')),
      )
      return new Response(parts.join('\n'), {
        headers: { 'Content-Type': found.type, 'Cache-Control': 'public, max-age=3600' },
      })
    },
  },
  {
    path: '/site/fonts/:font/*',
    handle: async (_request, _services, { font, rest }) => {
      const folder = Object.hasOwn(fontFolders, font!) ? fontFolders[font!] : undefined
      if (!folder || !/^(\w+\.css|files\/[\w-]+\.woff2)$/.test(rest!))
        throw new HttpError(404, 'NOT_FOUND', 'There is no such file')
      const content = await readFile(join(folder, rest!)).catch(() => undefined)
      if (!content) throw new HttpError(404, 'NOT_FOUND', 'There is no such file')
      return new Response(new Uint8Array(content), {
        headers: {
          'Content-Type': rest!.endsWith('.css') ? 'text/css; charset=utf-8' : 'font/woff2',
          'Cache-Control': 'public, max-age=2592000',
        },
      })
    },
  },
]
