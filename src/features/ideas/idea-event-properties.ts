import type { AnalyticsProperties } from '../../core/analytics/analytics'
import type { IdeaItem } from '../../core/models/idea'
import { ideaProperties } from './idea-properties'

/** The same for those who know the idea's instructions too. */
export function ideaEventProperties(
  idea: IdeaItem & { readonly hasPartMarkup: boolean },
  instructionPages: number,
): AnalyticsProperties {
  const markup = idea.hasPartMarkup ? 'labelled' : 'unlabelled'
  return { ...ideaProperties(idea), instruction_state: instructionPages ? markup : 'missing' }
}
