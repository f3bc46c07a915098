// Whether the app shows this page in a frame. The next page then replaces this one, because another history
// entry would break the app's Back button.
const isInApp = parent !== window

// Shows the chosen photo, and immediately reports one that is too large.
for (const field of document.querySelectorAll('input[type=file]'))
  field.addEventListener('change', () => {
    const [photo] = field.files
    const image = field.parentElement.querySelector('img')
    URL.revokeObjectURL(image.src)
    image.hidden = !photo
    // Hides a photo that the browser can't show. The server will report what is wrong with it.
    image.onerror = () => (image.hidden = true)
    if (photo) image.src = URL.createObjectURL(photo)
    field.setCustomValidity(photo?.size > field.dataset.maxBytes ? field.dataset.tooLarge : '')
    field.reportValidity()
  })

for (const form of document.querySelectorAll('form'))
  form.addEventListener('submit', (event) => {
    // Prevents an impatient second tap from submitting the form twice.
    form.querySelector('button').disabled = true
    if (isInApp) {
      event.preventDefault()
      void send(form)
    }
  })

if (isInApp)
  for (const link of document.querySelectorAll('a:not([target])'))
    link.addEventListener('click', (event) => {
      event.preventDefault()
      location.replace(link.href)
    })

// The draft of an idea is saved until the user submits it or closes the tab. The app deletes the cache with
// this name when the user signs out.
const draftKey = 'draft'
const ideaForm = document.querySelector('form[data-owner]')
if (ideaForm) void setUpDraft(ideaForm)
// Submitting the survey also leads to an address with `sent`, but must not delete the draft of an idea.
if (location.pathname.startsWith('/submit') && new URLSearchParams(location.search).has('sent')) deleteDraft()

async function setUpDraft(form) {
  const { owner } = form.dataset
  form.addEventListener('input', ({ target }) => {
    const texts = [...new FormData(form)].filter(([, value]) => typeof value === 'string')
    sessionStorage.setItem(draftKey, JSON.stringify({ owner, texts }))
    if (target.files) void savePhotoDraft(target.files[0])
  })
  const field = form.querySelector('input[type=file]')
  // On a slow network, the user may choose a photo before this script is loaded. These events let the
  // listeners handle that photo now.
  if (field.files.length)
    for (const name of ['input', 'change']) field.dispatchEvent(new Event(name, { bubbles: true }))
  const draft = JSON.parse(sessionStorage.getItem(draftKey))
  if (draft?.owner !== owner) return deleteDraft()
  for (const [name, value] of draft.texts) if (form.elements[name]) form.elements[name].value = value
  const photo = await (await globalThis.caches?.match('/photo', { cacheName: draftKey }))?.blob()
  if (!photo || field.files.length) return
  const chosen = new DataTransfer()
  chosen.items.add(new File([photo], 'photo', { type: photo.type }))
  field.files = chosen.files
  field.dispatchEvent(new Event('change'))
}

/**
 * Does nothing on pages without HTTPS, where `caches` doesn't exist. The restored draft then has no photo.
 */
async function savePhotoDraft(photo) {
  const cache = await globalThis.caches?.open(draftKey)
  await (photo ? cache?.put('/photo', new Response(photo)) : cache?.delete('/photo'))
}

function deleteDraft() {
  sessionStorage.removeItem(draftKey)
  void globalThis.caches?.delete(draftKey)
}

/** Opens the next page. If there is none, shows the reason and keeps all input. */
async function send(form) {
  const fields = new FormData(form)
  const body = form.enctype === 'multipart/form-data' ? fields : new URLSearchParams(fields)
  let message = document.body.dataset.failed
  try {
    const response = await fetch(form.action, { method: 'POST', body })
    if (response.redirected) return location.replace(response.url)
    const page = new DOMParser().parseFromString(await response.text(), 'text/html')
    message = page.querySelector('[role=alert]')?.textContent ?? message
  } catch {
    // After a network error, `message` is still the general text.
  }
  form.querySelector('button').disabled = false
  form.querySelector('[role=alert]')?.remove()
  const note = document.createElement('p')
  note.className = 'note'
  note.role = 'alert'
  note.textContent = message
  form.prepend(note)
  note.scrollIntoView({ block: 'center' })
}

// The browser may restore a page from its cache, with the buttons still disabled.
addEventListener('pageshow', () => {
  for (const button of document.querySelectorAll('form button')) button.disabled = false
})
