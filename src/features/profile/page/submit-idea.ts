import type { PickServices } from '../../../core/services'
import { sitePageUrl } from '../../../core/settings/app-config'
import { openWebSheet, type WebPage } from '../../../design-system'
import { getText } from '../../../l10n'
import type { ProfileContentBloc } from './content-bloc'

export function ideaSubmissionPage({ config }: PickServices<'config'>): WebPage {
  const url = `${sitePageUrl(config, 'submit')}&hideHeaderAndFooter=true`
  return { title: getText()('Submit an idea'), url }
}

/** Opens the submission form of our website, then reloads the list to include a new idea. */
export async function submitIdea(
  services: PickServices<'config'>,
  content: ProfileContentBloc,
): Promise<void> {
  await openWebSheet(ideaSubmissionPage(services))
  await content.refresh('idea')
}
