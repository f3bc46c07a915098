/**
 * Lets the user choose a picture or take one with the device's camera app. Returns null if the user cancels.
 * Call this in the handler of a tap.
 */
export function pickImage(source: 'library' | 'camera' = 'library'): Promise<File | null> {
  return new Promise((resolve) => {
    const input = document.createElement('input')
    input.type = 'file'
    input.accept = 'image/*'
    if (source === 'camera') input.capture = 'user'
    // WebKit loses an input that is not in the document, together with the chosen file.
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
