import type { Use } from '../../../core/services'
import { webAddress } from '../../../core/settings/app-config'
import { openWebSheet } from '../../../design-system'
import { shownLanguage, text } from '../../../l10n'
import type { ProfileContentBloc } from './content-bloc'

/** Shows the form of our site. What was handed in stands among the user's ideas at once. */
export async function submitIdea({ config }: Use<'config'>, content: ProfileContentBloc): Promise<void> {
  const url = `${webAddress(config, 'submit')}?hideHeaderAndFooter=true&lang=${shownLanguage()}`
  await openWebSheet({ title: text()('Submit an idea'), url })
  await content.refresh('moc')
}
