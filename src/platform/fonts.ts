/** All that `tokens.css` names. */
const families = ['Inter Variable', 'Geist Mono Variable', 'Brygada 1918 Variable']
/** In milliseconds. */
const longestWait = 5000

/**
 * Has the letters of a text ready before it is seen: it would change its width when they come, and move what stands
 * around it. Where they can't be had, the phone's own do.
 */
export async function loadFonts(text: string): Promise<void> {
  const coming = families.map((family) => globalThis.document?.fonts.load(`1em "${family}"`, text))
  await Promise.race([Promise.allSettled(coming), new Promise((resolve) => setTimeout(resolve, longestWait))])
}
