import * as v from 'valibot'
import type { Route } from '../../http/router'
import { languageOf } from '../../language'
import { writeLog } from '../app/log'
import { html } from './html'
import { pageResponse } from './layout'
import { maxTextLength, textSchema } from './textarea'
import { siteTexts } from './texts'

const answersSchema = v.object({
  liking: v.pipe(v.string(), v.transform(Number), v.integer(), v.minValue(1), v.maxValue(5)),
  missing: textSchema,
})

export const surveyRoutes: Route[] = [
  {
    path: '/survey',
    handle: (request, services) => {
      const language = languageOf(request)
      const { title, lead, liking, marks, missing, send, thanks, thanksLead } = siteTexts[language].survey
      if (new URL(request.url).searchParams.has('sent'))
        return pageResponse(request, services, language, {
          title: thanks,
          lead: thanksLead,
          model: 'balloon',
        })
      const content = html`<form method="post">
        <fieldset>
          <legend>${liking}</legend>
          <div class="choices scale">
            ${marks.map(
              (mark, index) =>
                html`<label
                  ><input type="radio" name="liking" value="${index + 1}" required />
                  <span>${mark}</span></label
                >`,
            )}
          </div>
        </fieldset>
        <label
          ><span>${missing}</span><textarea name="missing" maxlength="${maxTextLength}" rows="4"></textarea>
        </label>
        <button class="button">${send}</button>
      </form>`
      return pageResponse(request, services, language, { title, lead, model: 'snail-mail', content })
    },
  },
  {
    method: 'POST',
    path: '/survey',
    handle: (request, services) => {
      services.limits.limitLogEntries(request.address)
      const parsed = v.safeParse(answersSchema, request.readForm().texts)
      const received = services.now().toISOString()
      if (parsed.success)
        writeLog(services, 'survey', [{ received, language: languageOf(request), ...parsed.output }])
      const next = new URL(request.url)
      if (parsed.success) next.searchParams.set('sent', '')
      return new Response(null, { status: 303, headers: { Location: next.pathname + next.search } })
    },
  },
]
