/** All that `tokens.css` names. The last one is for great moments: nobody begins with those, so it comes after the others. */
const mainFamilies = ['Inter Variable', 'Geist Mono Variable']
const lateFamily = 'Brygada 1918 Variable'
/** In milliseconds. */
const timeoutMs = 5000

const loadFont = (family: string, text: string) => globalThis.document?.fonts.load(`1em "${family}"`, text)

/**
 * Has the letters of a text ready before it is seen: it would change its width when they come, and move what stands
 * around it. Where they can't be had, the phone's own do.
 */
export async function loadFonts(text: string): Promise<void> {
  const loading = Promise.allSettled(mainFamilies.map((family) => loadFont(family, text)))
  loading.then(() => loadFont(lateFamily, text)).catch(() => {})
  await Promise.race([loading, new Promise((resolve) => setTimeout(resolve, timeoutMs))])
}
