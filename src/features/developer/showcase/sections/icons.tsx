import { Icon, type IconName } from '../../../../design-system'
import type { Section } from '../section'
import styles from '../showcase.module.css'

const names: IconName[] = [
  'workshop-tab',
  'ideas-tab',
  'puzzle-tab',
  'planet-tab',
  'face-tab',
  'workshop-tab-selected',
  'ideas-tab-selected',
  'puzzle-tab-selected',
  'planet-tab-selected',
  'face-tab-selected',
  'multiscan-data-source',
  'scan-m',
  'camera-m-maxi',
  'filter-brick-m',
  'filter-plate-m',
  'filter-technic-m',
  'filter-transport-m',
  'filter-building-m',
  'filter-minifig-m',
  'character',
  'like-m',
  'liked-m',
  'saved-m',
  'album-done',
  'good_badge',
  'bad_badge',
  'badge-alert-L',
  'kirpich_s',
  'social-google',
  'hourglass-S-slim',
]

export const icons: Section = {
  title: 'Icons',
  view: () => (
    <div className={styles.icons}>
      {names.map((name) => (
        <Icon key={name} name={name} size={name.includes('slim') ? undefined : 32} />
      ))}
    </div>
  ),
}
