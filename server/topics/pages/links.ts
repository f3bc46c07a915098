import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { ideaName } from '../../bricks/names'
import { contentSecurityPolicy } from '../../http/content-security-policy'
import type { HttpRequest } from '../../http/request'
import type { Route } from '../../http/router'
import { languageOf } from '../../language'
import type { Services } from '../../services'
import { tryFindIdea } from '../ideas/find'
import { avatarOf, findUser, readProfile } from '../people/profile'
import { ideaOfPost } from '../posts/idea'
import { findPost } from '../posts/post'
import { html } from './html'
import { siteTexts } from './texts'

/** Preview that other apps show for a link. */
interface Preview {
  readonly title: string
  readonly text: string
  readonly picture: string
}

type FindPreview = (services: Services, id: string, request: HttpRequest) => Preview | undefined

const findIdeaPreview: FindPreview = (services, id, request) => {
  const idea = tryFindIdea(services, id)
  if (!idea || idea.secret) return undefined
  const title = ideaName(idea, languageOf(request))
  return { title, text: idea.author ? `@${idea.author}` : '', picture: idea.picture }
}

const findPostPreview: FindPreview = (services, id, request) => {
  const post = findPost(services, id)
  if (!post) return undefined
  return {
    title: ideaName(ideaOfPost(services, post), languageOf(request)),
    text: `@${readProfile(services.db, post.author).username}`,
    picture: post.picture,
  }
}

/** The preview shows nothing of the pockets, because only the receiver may see them. */
const findExportPreview: FindPreview = (_services, _id, request) => {
  const { title, lead } = siteTexts[languageOf(request)].offer
  return { title, text: lead, picture: 'ideas/moving-day.webp' }
}

const findProfilePreview: FindPreview = ({ db }, idOrName) => {
  const id = /^\d+$/.test(idOrName) ? findUser(db, idOrName, null) : findUser(db, null, idOrName)
  if (!id) return undefined
  const { username, picture } = readProfile(db, id)
  return { title: `@${username}`, text: '', picture: picture ?? avatarOf(id) }
}

/** Addresses that open the app. They return the app's HTML page, with the preview in its head. */
export const linkRoutes: Route[] = (
  [
    ['/ideas/:id', findIdeaPreview],
    ['/ideas/:id/photos', findIdeaPreview],
    ['/posts/:id', findPostPreview],
    ['/export/:id', findExportPreview],
    ['/:id', findProfilePreview],
  ] as const
).map(([path, find]) => ({
  path,
  handle: async (request, services, { id }) => {
    const preview = find(services, id!, request)
    const { appFolder } = services.settings
    // A username may also be the name of one of the app's files. The address then belongs to the file.
    if (!preview || existsSync(join(appFolder, id!))) return undefined
    const appHtml = await readFile(join(appFolder, 'index.html'), 'utf8').catch(() => undefined)
    return appHtml === undefined ? undefined : appResponse(appHtml, preview, request, services)
  },
}))

async function appResponse(
  appHtml: string,
  { title, text, picture }: Preview,
  request: HttpRequest,
  { pictures }: Services,
): Promise<Response> {
  const { origin, pathname } = new URL(request.url)
  const image = await pictures.getSizedPicture(origin, picture, 1024)
  const description = text || /<meta name="description" content="([^"]*)"/.exec(appHtml)?.[1] || ''
  const head = html`<title>${title} – Stavlin</title>
    <meta name="description" content="${description}" />
    <meta property="og:site_name" content="Stavlin" />
    <meta property="og:type" content="website" />
    <meta property="og:title" content="${title}" />
    <meta property="og:description" content="${description}" />
    <meta property="og:url" content="${origin}${pathname}" />
    <meta property="og:image" content="${image.url}" />
    <meta property="og:image:width" content="${image.width}" />
    <meta property="og:image:height" content="${image.height}" />
    <meta name="twitter:card" content="summary_large_image" />`
  const page = appHtml
    .replace(/<meta name="description"[^>]*>/, '')
    .replace(/<title>[^<]*<\/title>/, () => head.text)
  return new Response(page, {
    headers: {
      'Content-Type': 'text/html; charset=utf-8',
      'Cache-Control': 'no-cache',
      Vary: 'Accept-Language',
      'Content-Security-Policy': contentSecurityPolicy(page),
    },
  })
}
