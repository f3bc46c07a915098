/** Two capital letters, from the locale that the user has chosen for the device: "de" alone is most likely German. */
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

/** The server says so in a cookie. That one is left when the browser deletes all that the app has stored, as Safari does. */
export function hasVisitedBefore(): boolean {
  return /(^|; )here=1/.test(document.cookie)
}

/**
 * Whether an iPhone has opened the app from its home screen, where it has a storage of its own and no way back from other
 * pages; undefined on other phones.
 */
export function isIosHomeScreenApp(): boolean | undefined {
  return (navigator as { standalone?: boolean }).standalone
}

interface ClientHints {
  getHighEntropyValues(names: readonly string[]): Promise<Partial<Record<string, string>>>
}

/** For support: what the browser tells of the phone. Only some do; others send the text that they send everywhere. */
export async function describeDevice(): Promise<{ readonly system: string; readonly model: string }> {
  const hints = (navigator as { userAgentData?: ClientHints }).userAgentData
  const values = await hints?.getHighEntropyValues(['platformVersion', 'model']).catch(() => undefined)
  if (!values?.platform) return { system: navigator.userAgent, model: '' }
  return { system: `${values.platform} ${values.platformVersion ?? ''}`.trim(), model: values.model ?? '' }
}
