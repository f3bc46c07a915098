import type { Use } from '../../../core/services'
import { sitePageAddress } from '../../../core/settings/app-config'
import { openWebSheet, type WebPage } from '../../../design-system'
import { text } from '../../../l10n'
import type { ProfileContentBloc } from './content-bloc'

export function submitForm({ config }: Use<'config'>): WebPage {
  const url = `${sitePageAddress(config, 'submit')}&hideHeaderAndFooter=true`
  return { title: text()('Submit an idea'), url }
}

/** Shows the form of our site. What was handed in stands among the user's ideas at once. */
export async function submitIdea(services: Use<'config'>, content: ProfileContentBloc): Promise<void> {
  await openWebSheet(submitForm(services))
  await content.refresh('moc')
}
