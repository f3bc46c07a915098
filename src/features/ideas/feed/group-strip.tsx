import { useStateOf } from '../../../core/use-state-of'
import { type GroupTab, GroupTabs } from '../../../design-system'
import { useText } from '../../../l10n'
import type { IdeasFeedBloc } from './feed-bloc'
import { builtInGroup } from './groups'

/** Scrollable row of idea groups. When pinned, it shows only their icons. */
export function IdeasGroupStrip({ feed, isPinned }: { feed: IdeasFeedBloc; isPinned: boolean }) {
  const t = useText()
  const groups = useStateOf(feed, (state) => state.groups)
  const chosen = useStateOf(feed, (state) => state.groupId)

  const tabs = groups.map((group): GroupTab<string | null> => {
    const builtIn = builtInGroup(group)
    return builtIn
      ? { name: group.id, title: t(builtIn.name), icon: builtIn.icon }
      : { name: group.id, title: group.name, icon: { imageUrl: group.imageUrl } }
  })
  return (
    <GroupTabs
      groups={[{ name: null, title: t('All'), icon: 'instruction-all-pages' }, ...tabs]}
      chosen={chosen}
      onChoose={(id) => feed.groupTapped(id)}
      collapseMode={isPinned ? 'pinned' : undefined}
    />
  )
}
