import type { Topic } from '../topic'
import { articleRoutes } from './articles'
import { linkRoutes } from './links'
import { offerRoute } from './offer'
import { siteRoutes } from './site'
import { submitRoutes } from './submit'
import { surveyRoutes } from './survey'

/** Web pages outside of the app. The link routes come last, because they match nearly every address. */
export const pages: Topic = {
  name: 'pages',
  routes: [...siteRoutes, ...articleRoutes, ...submitRoutes, ...surveyRoutes, offerRoute, ...linkRoutes],
}
