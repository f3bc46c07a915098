import { createHash } from 'node:crypto'
import { GraphQLError } from 'graphql'
import * as v from 'valibot'
import { accountFromCookie } from '../../auth/cookie'
import { genres } from '../../bricks/ideas'
import type { HttpRequest } from '../../http/request'
import type { Route } from '../../http/router'
import { languageOf, translate, type LanguageCode } from '../../language'
import type { Services } from '../../services'
import { addDesign } from '../designs/design'
import { readProfile } from '../people/profile'
import { html } from './html'
import { pageResponse } from './layout'
import { maxTextLength, textSchema } from './textarea'
import { siteTexts } from './texts'

const model = 'cheese-lifter'
const maxPhotoBytes = 20 * 1024 * 1024

const cameraIcon = html`<svg viewBox="0 0 24 24" aria-hidden="true">
  <path d="M4 7h3.5L9 4.5h6L16.5 7H20a2 2 0 0 1 2 2v9a2 2 0 0 1-2 2H4a2 2 0 0 1-2-2V9a2 2 0 0 1 2-2z" />
  <circle cx="12" cy="13" r="3.5" />
</svg>`

const designSchema = v.object({
  title: v.pipe(v.string(), v.trim(), v.nonEmpty(), v.maxLength(80)),
  genre: v.picklist(genres),
  partCount: v.pipe(v.string(), v.transform(Number), v.integer(), v.minValue(1), v.maxValue(100_000)),
  notes: textSchema,
})

export const submitRoutes: Route[] = [
  {
    path: '/submit',
    handle: async (request, services) => {
      const language = languageOf(request)
      const texts = siteTexts[language].submit
      if (!accountFromCookie(request, services.accounts))
        return pageResponse(request, services, language, { title: texts.title, lead: texts.signIn, model })
      if (!new URL(request.url).searchParams.has('sent')) {
        const form = await showForm(request, services, language)
        // Lets the app preload the form.
        form.headers.set('Cache-Control', 'private, max-age=600')
        form.headers.append('Vary', 'Cookie')
        return form
      }
      return pageResponse(request, services, language, {
        title: texts.thanks,
        lead: texts.thanksLead,
        model: 'balloon',
        content: html`<a class="button" href="${addressWithout(request, 'sent')}">${texts.another}</a>`,
      })
    },
  },
  {
    method: 'POST',
    path: '/submit',
    largeBody: {
      maxBytes: maxPhotoBytes + 1024 * 1024,
      accountOf: (request, { accounts }) => accountFromCookie(request, accounts),
    },
    handle: async (request, services) => {
      const { accounts, db, pictures, limits, now } = services
      const language = languageOf(request)
      const texts = siteTexts[language].submit
      const form = request.isTooLarge ? undefined : request.readForm()
      const showError = (message: string) => showForm(request, services, language, form?.texts, message)

      const account = accountFromCookie(request, accounts)
      if (!account) return showError(texts.signIn)
      if (!form) return showError(texts.largePhoto)
      if (readProfile(db, accounts.getOrCreateUser(account)).is_barred) return showError(texts.failed)
      const parsed = v.safeParse(designSchema, form.texts)
      if (!parsed.success || !form.photo?.length) return showError(texts.incomplete)
      const sender = { address: request.address, account }
      let picture: string
      try {
        limits.limitPosts(sender)
        limits.limitPhotos(sender)
        picture = await pictures.savePhoto(form.photo, sender)
      } catch (error) {
        const code = error instanceof GraphQLError && error.extensions.code
        if (!code) console.error('The photo of an idea could not be saved:', error)
        return showError(code === 'BAD_USER_INPUT' ? texts.badPhoto : texts.failed)
      }
      // The user may have been merged into another one while the photo was saved.
      const author = accounts.findUser(account)
      if (!author) {
        await pictures.removePhoto(picture)
        return showError(texts.signIn)
      }
      const idea = parsed.output
      const hash = createHash('sha256').update(JSON.stringify(idea)).update(form.photo).digest('base64url')
      if (!addDesign(db, { ...idea, picture, author }, now(), hash)) await pictures.removePhoto(picture)

      const next = new URL(request.url)
      next.searchParams.set('sent', '')
      // Redirects to another page, because reloading this one would submit the idea again.
      return new Response(null, { status: 303, headers: { Location: next.pathname + next.search } })
    },
  },
]

function showForm(
  request: HttpRequest,
  services: Services,
  language: LanguageCode,
  values: Readonly<Record<string, string>> = {},
  message?: string,
): Promise<Response> {
  const texts = siteTexts[language].submit
  const account = accountFromCookie(request, services.accounts)
  const content = html`<form method="post" enctype="multipart/form-data" data-owner="${account ?? ''}">
    ${message && html`<p class="note" role="alert">${message}</p>`}
    <label>
      <span>${texts.photo}</span>
      <span class="photo">
        <input
          type="file"
          name="photo"
          accept="image/jpeg,image/png,image/webp"
          required
          data-max-bytes="${maxPhotoBytes}"
          data-too-large="${texts.largePhoto}"
        />
        <img alt="" hidden />
        <b>${cameraIcon}${texts.photoHint}</b>
      </span>
    </label>
    <label>
      <span>${texts.name}</span>
      <input name="title" maxlength="80" required autocomplete="off" value="${values.title}" />
    </label>
    <fieldset>
      <legend>${texts.genre}</legend>
      <div class="choices">
        ${genres.map(
          (genre) =>
            html`<label
              ><input
                type="radio"
                name="genre"
                value="${genre}"
                required
                ${values.genre === genre && 'checked'}
              />
              <span>${translate(genre, language)}</span></label
            >`,
        )}
      </div>
    </fieldset>
    <label>
      <span>${texts.partCount}</span>
      <input
        name="partCount"
        type="number"
        inputmode="numeric"
        min="1"
        max="100000"
        required
        value="${values.partCount}"
      />
    </label>
    <label>
      <span>${texts.notes}</span>
      <textarea name="notes" maxlength="${maxTextLength}" rows="3">${values.notes}</textarea>
    </label>
    <p class="warning">${translate('Everyone will see it. Leave out faces and names', language)}</p>
    <button class="button">${texts.send}</button>
  </form>`
  return pageResponse(
    request,
    services,
    language,
    { title: texts.title, lead: texts.lead, model, content },
    message ? 422 : 200,
  )
}

function addressWithout(request: HttpRequest, parameter: string): string {
  const url = new URL(request.url)
  url.searchParams.delete(parameter)
  return url.pathname + url.search
}
