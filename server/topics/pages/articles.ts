import { partGroups, world } from '../../bricks/world'
import type { Route } from '../../http/router'
import { languageOf, translateName } from '../../language'
import { html } from './html'
import { pageResponse } from './layout'
import { siteTexts } from './texts'

const modelOfPage = {
  eula: 'palace-guard',
  'privacy-policy': 'two-tower-castle',
  'community-guidelines': 'toast-robot',
  about: 'moving-day',
  errors: 'sock-monster',
} as const

const articles = (Object.keys(modelOfPage) as (keyof typeof modelOfPage)[]).map((name): Route => ({
  path: `/${name}`,
  handle: (request, services) => {
    const language = languageOf(request)
    const { title, lead, sections } = siteTexts[language].articles[name]
    const content = html`${sections.map(
      ([heading, ...paragraphs]) =>
        html`<section>
          <h2 class="medium-19">${heading}</h2>
          ${paragraphs.map((paragraph) => html`<p>${paragraph}</p>`)}
        </section>`,
    )}`
    return pageResponse(request, services, language, { title, lead, model: modelOfPage[name], content })
  },
}))

/** Lists all parts that the app can recognise. */
const partsRoute: Route = {
  path: '/classes',
  handle: async (request, services) => {
    const language = languageOf(request)
    const nameOf = (name: string) => translateName(name, language)
    const parts = await Promise.all(
      [...world().parts.values()].map(async (part) => ({
        ...part,
        url: (await services.pictures.getSizedPicture('', part.picture, 128)).url,
      })),
    )
    const content = html`${partGroups.map(
      (group) =>
        html`<section>
          <h2 class="medium-19">${nameOf(group)}</h2>
          <ul class="parts">
            ${parts
              .filter((part) => part.group === group)
              .map(
                ({ number, name, url }) =>
                  html`<li>
                    <img
                      src="${url}"
                      alt="${nameOf(name)}"
                      title="${nameOf(name)}"
                      width="64"
                      height="64"
                      loading="lazy"
                    />
                    <span class="label-12">${number}</span>
                  </li>`,
              )}
          </ul>
        </section>`,
    )}`
    return pageResponse(request, services, language, { ...siteTexts[language].classes, content })
  },
}

export const articleRoutes: Route[] = [...articles, partsRoute]
