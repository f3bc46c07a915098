import type { HttpRequest } from '../../http/request'
import { translate, type LanguageCode } from '../../language'
import type { Services } from '../../services'
import { html, type Html } from './html'
import { siteTexts } from './texts'

export interface Page {
  readonly title: string
  readonly lead: string
  /** Name of the model whose picture is shown at the top. */
  readonly model?: string
  readonly content?: Html
  /** Whether to leave out header and footer, because the page is one step of a task, such as signing in. */
  readonly hidesNavigation?: boolean
}

/** Pages to which the footer links. */
const footerPages = ['about', 'eula', 'privacy-policy', 'community-guidelines'] as const

/** Returns a web page. If the app shows the page in a frame, header and footer are left out. */
export async function pageResponse(
  request: HttpRequest,
  { pictures }: Services,
  language: LanguageCode,
  { title, lead, model, content, hidesNavigation }: Page,
  status = 200,
): Promise<Response> {
  const url = new URL(request.url)
  const hidesHeaderAndFooter =
    hidesNavigation ||
    url.searchParams.get('hideHeaderAndFooter') === 'true' ||
    request.headers.get('sec-fetch-dest') === 'iframe'
  const texts = siteTexts[language]
  const picture = model && (await pictures.getSizedPicture('', `ideas/${model}.webp`, 512))
  const requestedLanguage = url.searchParams.get('lang')
  const linkTo = (page: string) => `/${page}${requestedLanguage ? `?lang=${language}` : ''}`

  const page = html`<!doctype html>
    <html lang="${language}">
      <head>
        <meta charset="utf-8" />
        <title>${title} – Stavlin</title>
        <meta name="description" content="${lead}" />
        <meta name="viewport" content="width=device-width, initial-scale=1, viewport-fit=cover" />
        <link rel="icon" href="/icons/icon.svg" type="image/svg+xml" />
        <link rel="stylesheet" href="/site/fonts/inter/opsz.css" />
        <link rel="stylesheet" href="/site/fonts/geist-mono/wght.css" />
        <link rel="stylesheet" href="/site/site.css" />
        <script src="/site/forms.js" defer></script>
      </head>
      <body data-failed="${translate('Something went wrong. Try again', language)}">
        ${
          !hidesHeaderAndFooter &&
          html`<header>
            <a class="medium-16" href="/">Stavlin</a><a class="open" href="/">${texts.openApp}</a>
          </header>`
        }
        <main>
          ${picture && html`<img class="model" src="${picture.url}" alt="" width="180" height="180" />`}
          <h1 class="medium-27">${title}</h1>
          <p class="lead">${lead}</p>
          ${content}
        </main>
        ${
          !hidesHeaderAndFooter &&
          html`<footer>
            ${footerPages.map((name) => html`<a href="${linkTo(name)}">${texts.articles[name].title}</a>`)}
          </footer>`
        }
      </body>
    </html>`

  return new Response(page.text, {
    status,
    headers: {
      'Content-Type': 'text/html; charset=utf-8',
      'Content-Language': language,
      'Cache-Control': 'no-cache',
      Vary: 'Accept-Language, Sec-Fetch-Dest',
    },
  })
}
