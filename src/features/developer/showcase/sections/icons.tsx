import { Icon, type IconName, Pressable, showToast } from '../../../../design-system'
import { initialIcons } from '../../../../design-system/icon/initial-icons'
import { lazyIcons } from '../../../../design-system/icon/lazy-icons'
import type { Section } from '../section'
import styles from '../showcase.module.css'

const names = Object.keys({ ...initialIcons, ...lazyIcons }) as IconName[]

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
