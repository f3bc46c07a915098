/** The font families of `tokens.css` that most pages use. */
const mainFamilies = ['Inter Variable', 'Geist Mono Variable']
/** Used only for special occasions, so it loads after the main families. */
const lateFamily = 'Brygada 1918 Variable'
const timeoutMs = 5000

const loadFont = (family: string, text: string) => globalThis.document?.fonts.load(`1em "${family}"`, text)

/**
 * Loads the fonts before `text` is first shown. Otherwise, the layout would shift when they arrive. After the
 * timeout, the text appears in a system font.
 */
export async function loadFonts(text: string): Promise<void> {
  const loading = Promise.allSettled(mainFamilies.map((family) => loadFont(family, text)))
  loading.then(() => loadFont(lateFamily, text)).catch(() => {})
  await Promise.race([loading, new Promise((resolve) => setTimeout(resolve, timeoutMs))])
}
