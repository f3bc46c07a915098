/**
 * Lets the user choose a picture, or take one with the phone's own camera app. Gives null when there is none in the
 * end. To be called in the handler of a tap.
 */
export function pickImage(source: 'library' | 'camera' = 'library'): Promise<File | null> {
  return new Promise((resolve) => {
    const input = document.createElement('input')
    input.type = 'file'
    input.accept = 'image/*'
    if (source === 'camera') input.capture = 'user'
    // WebKit forgets one that lies in no page, and what is chosen with it.
    input.hidden = true
    document.body.append(input)
    const finish = () => {
      input.remove()
      resolve(input.files?.[0] ?? null)
    }
    input.addEventListener('change', finish)
    input.addEventListener('cancel', finish)
    input.click()
  })
}
