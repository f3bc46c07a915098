/** All that `tokens.css` names. The last one is for great moments: nobody begins with those, so it comes after the others. */
const families = ['Inter Variable', 'Geist Mono Variable']
const lateFamily = 'Brygada 1918 Variable'
/** In milliseconds. */
const timeoutMs = 5000

const load = (family: string, text: string) => globalThis.document?.fonts.load(`1em "${family}"`, text)

/**
 * Has the letters of a text ready before it is seen: it would change its width when they come, and move what stands
 * around it. Where they can't be had, the phone's own do.
 */
export async function loadFonts(text: string): Promise<void> {
  const coming = Promise.allSettled(families.map((family) => load(family, text)))
  coming.then(() => load(lateFamily, text)).catch(() => {})
  await Promise.race([coming, new Promise((resolve) => setTimeout(resolve, timeoutMs))])
}
