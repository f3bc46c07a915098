import { Icon, type IconName, Pressable, showToast } from '../../../../design-system'
import { firstIcons } from '../../../../design-system/icon/first-icons'
import { moreIcons } from '../../../../design-system/icon/more-icons'
import type { Section } from '../section'
import styles from '../showcase.module.css'

const names = Object.keys({ ...firstIcons, ...moreIcons }) as IconName[]

export const icons: Section = {
  title: 'Icons',
  view: () => (
    <div className={styles.icons}>
      {names.map((name) => (
        <Pressable key={name} aria-label={name} onClick={() => showToast(name)}>
          <Icon name={name} />
        </Pressable>
      ))}
    </div>
  ),
}
