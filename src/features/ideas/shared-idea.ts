import type { IdeaItem } from '../../core/models/idea'
import type { SharedLink } from '../share'

/** What is said of an idea when it is shared; `by` is the word before its designer. */
export function ideaShareLink({ name, imageUrl, author }: IdeaItem, by: string, link: string): SharedLink {
  return { kind: 'idea', link, title: author ? `${name} ${by} @${author.username}` : name, imageUrl }
}
