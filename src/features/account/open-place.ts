import type { Navigator } from '../../core/navigation/navigator'
import { addressOf, type Place } from '../../core/settings/places'
import type { Use } from '../../core/services'
import { openOutside } from '../../platform/open-outside'

/** A page of our own opens within the app, under this title. */
export function openPlace(
  navigator: Navigator,
  { config }: Use<'config'>,
  place: Place,
  title: string,
): void {
  const { url, isOurs } = addressOf(place, config)
  if (isOurs) void navigator.push('/webViewScreen', { title, url })
  else openOutside(url)
}
