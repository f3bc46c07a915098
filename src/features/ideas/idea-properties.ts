import type { AnalyticsProperties } from '../../core/analytics/analytics'
import type { IdeaItem } from '../../core/models/idea'

/** Returns the analytics properties of an idea. */
export function ideaProperties({ id, name, kind, partCount, userPartCount }: IdeaItem): AnalyticsProperties {
  return {
    idea_id: id,
    idea_name: name,
    idea_type: kind,
    parts_count: partCount,
    part_count_ratio: partCount ? Number(((userPartCount ?? 0) / partCount).toFixed(2)) : 0,
  }
}

/** Returns the analytics properties of an idea and of its instructions. */
export function ideaEventProperties(
  idea: IdeaItem & { readonly hasPartMarkup: boolean },
  instructionPageCount: number,
): AnalyticsProperties {
  const markup = idea.hasPartMarkup ? 'labelled' : 'unlabelled'
  return { ...ideaProperties(idea), instruction_state: instructionPageCount ? markup : 'missing' }
}
