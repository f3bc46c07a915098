/** Two capital letters, from the locale that the user has chosen for the device; "US" when it names no country. */
export function deviceCountryCode(locale: string = navigator.language): string {
  try {
    const { region = '' } = new Intl.Locale(locale)
    return /^[A-Z]{2}$/.test(region) ? region : 'US'
  } catch {
    return 'US'
  }
}
