import type { IdeaItem } from '../../core/models/idea'
import type { SharedLink } from '../share'

/** Returns what the share sheet shows for an idea. `by`: translated word before the designer's name. */
export function ideaShareLink({ name, imageUrl, author }: IdeaItem, by: string, link: string): SharedLink {
  return { kind: 'idea', link, title: author ? `${name} ${by} @${author.username}` : name, imageUrl }
}
