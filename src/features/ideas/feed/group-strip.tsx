import { type ReactNode, type RefObject, useEffect, useRef } from 'react'
import { useStateOf } from '../../../core/use-state-of'
import { AppImage, Icon, Pressable } from '../../../design-system'
import { useText } from '../../../l10n'
import type { IdeasFeedBloc } from './feed-bloc'
import styles from './group-strip.module.css'
import { knownGroup } from './groups'

/** The groups of ideas in one line. Pinned, it is lower and shows icons only. */
export function IdeasGroupStrip({ feed, isPinned }: { feed: IdeasFeedBloc; isPinned: boolean }) {
  const t = useText()
  const groups = useStateOf(feed, (state) => state.groups)
  const chosen = useStateOf(feed, (state) => state.groupId)
  const strip = useRef<HTMLDivElement>(null)
  useWholeChip(strip, chosen)

  const chip = (id: string | null, name: string, picture: ReactNode) => (
    <GroupChip key={id} name={name} isChosen={id === chosen} onTap={() => feed.groupTapped(id)}>
      {picture}
    </GroupChip>
  )

  return (
    <div ref={strip} className={styles.strip} data-pinned={isPinned || undefined}>
      {chip(null, t('All'), <Icon name="instruction-all-pages" />)}
      {groups.map((group) => {
        const drawing = knownGroup(group)
        return drawing
          ? chip(group.id, t(drawing.name), <Icon name={drawing.icon} />)
          : chip(group.id, group.name, <AppImage src={group.imageUrl} alt="" width={40} height={40} />)
      })}
    </div>
  )
}

interface GroupChipProps {
  name: string
  isChosen: boolean
  onTap: () => void
  children: ReactNode
}

function GroupChip({ name, isChosen, onTap, children }: GroupChipProps) {
  return (
    <Pressable className={styles.chip} aria-pressed={isChosen} onClick={onTap}>
      <span className={styles.picture}>{children}</span>
      <span className={styles.name}>{name}</span>
    </Pressable>
  )
}

/** Moves a newly chosen group to the middle. It scrolls the strip alone: the page keeps its place. */
function useWholeChip(strip: RefObject<HTMLElement | null>, chosen: string | null): void {
  const shown = useRef(chosen)
  useEffect(() => {
    if (shown.current === chosen) return
    shown.current = chosen
    const { clientWidth } = strip.current!
    const chip = strip.current!.querySelector<HTMLElement>('[aria-pressed=true]')
    if (!chip) return
    const left = chip.offsetLeft - (clientWidth - chip.offsetWidth) / 2
    strip.current!.scrollTo({ left, behavior: 'smooth' })
  }, [strip, chosen])
}
