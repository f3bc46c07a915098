import type { Topic } from '../topic'
import { articleRoutes } from './articles'
import { linkRoutes } from './links'
import { offerRoute } from './offer'
import { siteRoutes } from './site'
import { submitRoutes } from './submit'
import { surveyRoutes } from './survey'

/** The pages that the app or a link opens beside the app's own screens. The last links match nearly anything. */
export const pages: Topic = {
  name: 'pages',
  routes: [...siteRoutes, ...articleRoutes, ...submitRoutes, ...surveyRoutes, offerRoute, ...linkRoutes],
}
