import { extname } from 'node:path'
import { contentTypes } from '../http/app-files'
import { HttpError } from '../http/errors'
import type { Route } from '../http/router'

export const pictureRoutes: Route[] = [
  {
    path: '/pictures/*',
    handle: async (request, { pictures }, { rest }) => {
      const width = Number(new URL(request.url).searchParams.get('width')) || undefined
      const sender = { address: request.address, account: '' }
      const content = await pictures.read(rest!, width, sender, request.isDisconnected)
      if (!content) throw new HttpError(404, 'NOT_FOUND', 'There is no such picture')
      const isWebp = content.subarray(8, 12).toString('latin1') === 'WEBP'
      return new Response(new Uint8Array(content), {
        headers: {
          'Content-Type': isWebp ? 'image/webp' : contentTypes[extname(rest!)]!,
          'Cache-Control': 'public, max-age=31536000, immutable',
          'Access-Control-Allow-Origin': '*',
          'Cross-Origin-Resource-Policy': 'cross-origin',
        },
      })
    },
  },
]
