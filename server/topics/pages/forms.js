// Shows the chosen photo, says at once when it is too large, and keeps an impatient second tap from sending a form twice.
for (const field of document.querySelectorAll('input[type=file]'))
  field.addEventListener('change', () => {
    const [photo] = field.files
    const image = field.parentElement.querySelector('img')
    URL.revokeObjectURL(image.src)
    image.hidden = !photo
    if (photo) image.src = URL.createObjectURL(photo)
    field.setCustomValidity(photo?.size > field.dataset.mostBytes ? field.dataset.tooLarge : '')
    field.reportValidity()
  })

for (const form of document.querySelectorAll('form'))
  form.addEventListener('submit', () => {
    form.querySelector('button').disabled = true
  })

// A page that the browser kept comes back as it was left.
addEventListener('pageshow', () => {
  for (const button of document.querySelectorAll('form button')) button.disabled = false
})
