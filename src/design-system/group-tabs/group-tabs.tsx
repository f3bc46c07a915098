import { useRef } from 'react'
import { Icon, type IconName } from '../icon/icon'
import { AppImage } from '../image/app-image'
import { Pressable } from '../pressable/pressable'
import styles from './group-tabs.module.css'
import { useCentredSelection } from './use-centred-selection'

export interface GroupTab<Name extends string | null> {
  readonly name: Name
  readonly title: string
  /** Name of an icon, or the address of a picture. */
  readonly icon: IconName | { readonly imageUrl: string }
}

interface GroupTabsProps<Name extends string | null> {
  groups: readonly GroupTab<Name>[]
  chosen: Name
  onChoose: (name: Name) => void
  /**
   * How the row hides its titles once the list below it has been scrolled. `pinned`: the row is sticky, with
   * its upper 34 px out of view. `folded`: the row shrinks from 84 to 50 px.
   */
  collapseMode?: 'pinned' | 'folded'
}

/** Tabs with an icon and a title, in a row that scrolls horizontally. */
export function GroupTabs<Name extends string | null>({
  groups,
  chosen,
  onChoose,
  collapseMode,
}: GroupTabsProps<Name>) {
  const row = useRef<HTMLDivElement>(null)
  useCentredSelection(row, chosen)
  return (
    <div ref={row} className={styles.row} data-collapse={collapseMode}>
      {groups.map(({ name, title, icon }) => (
        <Pressable
          key={name}
          className={styles.group}
          aria-pressed={name === chosen}
          onClick={() => onChoose(name)}
        >
          <span className={styles.picture}>
            {typeof icon === 'string' ? (
              <Icon name={icon} size={40} />
            ) : (
              <AppImage src={icon.imageUrl} alt="" width={40} height={40} />
            )}
          </span>
          <span className={styles.title}>{title}</span>
        </Pressable>
      ))}
    </div>
  )
}
