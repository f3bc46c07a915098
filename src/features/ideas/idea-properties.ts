import type { AnalyticsProperties } from '../../core/analytics/analytics'
import type { IdeaItem } from '../../core/models/idea'

/** How analytics knows an idea. */
export function ideaProperties({ id, name, kind, partCount, userPartCount }: IdeaItem): AnalyticsProperties {
  return {
    idea_id: id,
    idea_name: name,
    idea_type: kind,
    parts_count: partCount,
    part_count_ratio: partCount ? Number(((userPartCount ?? 0) / partCount).toFixed(2)) : 0,
  }
}

/** The same for those who know the idea's instructions too. */
export function ideaEventProperties(
  idea: IdeaItem & { readonly hasPartMarkup: boolean },
  instructionPages: number,
): AnalyticsProperties {
  const markup = idea.hasPartMarkup ? 'labelled' : 'unlabelled'
  return { ...ideaProperties(idea), instruction_state: instructionPages ? markup : 'missing' }
}
