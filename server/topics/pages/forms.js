// Within the app each page takes the place of the one before. Else it would be a step for the phone's Back, one that the
// app doesn't know of: its own steps back would end there.
const isInApp = parent !== window

// Shows the chosen photo, and says at once when it is too large.
for (const field of document.querySelectorAll('input[type=file]'))
  field.addEventListener('change', () => {
    const [photo] = field.files
    const image = field.parentElement.querySelector('img')
    URL.revokeObjectURL(image.src)
    image.hidden = !photo
    // The server will say what is wrong with it.
    image.onerror = () => (image.hidden = true)
    if (photo) image.src = URL.createObjectURL(photo)
    field.setCustomValidity(photo?.size > field.dataset.maxBytes ? field.dataset.tooLarge : '')
    field.reportValidity()
  })

for (const form of document.querySelectorAll('form'))
  form.addEventListener('submit', (event) => {
    // An impatient second tap would send it twice.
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

// Whoever closes a half-written form finds it again as it was, as long as the tab is open and until it is sent.
// The app removes the photo by this name when its user signs out.
const draftKey = 'draft'
const ideaForm = document.querySelector('form[data-owner]')
if (ideaForm) void setUpDraft(ideaForm)
// Of its own form, not of the survey.
if (location.pathname.startsWith('/submit') && new URLSearchParams(location.search).has('sent')) deleteDraft()

async function setUpDraft(form) {
  const { owner } = form.dataset
  form.addEventListener('input', ({ target }) => {
    const texts = [...new FormData(form)].filter(([, value]) => typeof value === 'string')
    sessionStorage.setItem(draftKey, JSON.stringify({ owner, texts }))
    if (target.files) void savePhotoDraft(target.files[0])
  })
  const field = form.querySelector('input[type=file]')
  // On a slow network it was chosen before this script came.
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

/** Only where the page came safely; elsewhere it has to be chosen again. */
async function savePhotoDraft(photo) {
  const cache = await globalThis.caches?.open(draftKey)
  await (photo ? cache?.put('/photo', new Response(photo)) : cache?.delete('/photo'))
}

function deleteDraft() {
  sessionStorage.removeItem(draftKey)
  void globalThis.caches?.delete(draftKey)
}

/** Goes on to the page that follows, or says why there is none; then all that was filled in stays. */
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
    // The server is away.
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

// A page that the browser cache comes back as it was left.
addEventListener('pageshow', () => {
  for (const button of document.querySelectorAll('form button')) button.disabled = false
})
