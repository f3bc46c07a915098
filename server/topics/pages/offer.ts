import type { Route } from '../../http/router'
import { languageOf } from '../../language'
import { findPreviewedScans } from '../transfers/transfer'
import { html } from './html'
import { pageResponse } from './layout'
import { siteTexts } from './texts'

/** Shows the pockets that a user offers to another one. Visitors of this page can't accept them. */
export const offerRoute: Route = {
  path: '/offer/:id',
  handle: async (request, services, { id }) => {
    const language = languageOf(request)
    const texts = siteTexts[language].offer
    const scans = findPreviewedScans(services.db, id!)
    if (!scans.length) {
      const gone = { title: texts.gone, lead: texts.goneLead, model: 'little-ghost' }
      return pageResponse(request, services, language, gone, 404)
    }
    const photos = await Promise.all(
      scans.map(({ photo }) => services.pictures.getSizedPicture('', photo, 768)),
    )
    const parts = scans.reduce((sum, scan) => sum + scan.total_parts, 0)
    const content = html`<p class="label-14">${texts.scans} ${scans.length} · ${texts.parts} ${parts}</p>
      <ul class="scans">
        ${scans.map(
          (scan, index) =>
            html`<li>
              <img src="${photos[index]!.url}" alt="" loading="lazy" />
              <b class="medium-16">${scan.name || `#${scan.number}`}</b>
              <span class="label-12">${scan.total_parts}</span>
            </li>`,
        )}
      </ul>`
    return pageResponse(request, services, language, { title: texts.title, lead: texts.lead, content })
  },
}
