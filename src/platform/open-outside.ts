const allowedProtocols = ['http:', 'https:', 'mailto:']

/**
 * Opens an address in another app or window; before the first touch, when no page may open any, in the place of the app.
 * False when the address is none that may be opened.
 */
export function openOutside(address: string): boolean {
  if (!URL.canParse(address) || !allowedProtocols.includes(new URL(address).protocol)) return false
  if (navigator.userActivation?.isActive === false) {
    location.assign(address)
    return true
  }
  const link = document.createElement('a')
  link.href = address
  // Beside another app, such as for a mail, an empty window would stay.
  if (link.protocol !== 'mailto:') link.target = '_blank'
  link.rel = 'noopener noreferrer'
  link.click()
  return true
}
