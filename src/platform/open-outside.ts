const allowedProtocols = ['http:', 'https:', 'mailto:']

/**
 * Opens an address in a new tab or another app. Without a recent tap, browsers block new tabs, so the address
 * replaces the app. Returns false if the protocol is not allowed.
 */
export function openOutside(address: string): boolean {
  if (!URL.canParse(address) || !allowedProtocols.includes(new URL(address).protocol)) return false
  if (navigator.userActivation?.isActive === false) {
    location.assign(address)
    return true
  }
  const link = document.createElement('a')
  link.href = address
  // An email link opens the mail app, and would leave an empty tab behind.
  if (link.protocol !== 'mailto:') link.target = '_blank'
  link.rel = 'noopener noreferrer'
  link.click()
  return true
}
