/**
 * Returns the two-letter country code of the device's locale. If the locale contains no country, returns the
 * most likely one, such as "DE" for "de".
 */
export function deviceCountryCode(locale: string = navigator.language): string {
  try {
    const { region = '' } = new Intl.Locale(locale).maximize()
    return /^[A-Z]{2}$/.test(region) ? region : 'US'
  } catch {
    return 'US'
  }
}

export function deviceTimeZone(): string {
  return Intl.DateTimeFormat().resolvedOptions().timeZone ?? ''
}

/**
 * Whether the app has been used in this browser before. The server sets the cookie `here`, which remains when
 * the browser deletes the app's storage, as Safari does.
 */
export function hasVisitedBefore(): boolean {
  return /(^|; )here=1/.test(document.cookie)
}

/**
 * Whether the app was opened from an iPhone's home screen. It then has its own storage, and no browser
 * toolbar with a Back button.
 */
export function isIosHomeScreenApp(): boolean {
  return (navigator as { standalone?: boolean }).standalone === true
}

/** Whether this is an iPhone or iPad. Only their browsers have the property `standalone`. */
export function isIos(): boolean {
  return 'standalone' in navigator
}

interface ClientHints {
  getHighEntropyValues(names: readonly string[]): Promise<Partial<Record<string, string>>>
}

/**
 * Returns the device's system and model for support requests. If the browser doesn't report them, `system` is
 * its user agent.
 */
export async function describeDevice(): Promise<{ readonly system: string; readonly model: string }> {
  const hints = (navigator as { userAgentData?: ClientHints }).userAgentData
  const values = await hints?.getHighEntropyValues(['platformVersion', 'model']).catch(() => undefined)
  if (!values?.platform) return { system: navigator.userAgent, model: '' }
  return { system: `${values.platform} ${values.platformVersion ?? ''}`.trim(), model: values.model ?? '' }
}
