import { useText } from '../../../../l10n'
import type { Section } from '../section'
import styles from '../showcase.module.css'

export const type: Section = {
  title: 'Type',
  view: function Type() {
    const t = useText()
    const samples = {
      'serif-48': t('Done'),
      'serif-24': t('Three in a row'),
      'regular-35': t('Rebuild your sets '),
      'medium-27': t('Choose your way of building'),
      'regular-27': t('Choose your way of building'),
      'medium-23': t('Choose color'),
      'regular-23': t('Choose color'),
      'medium-19': t('Best for big builds'),
      'regular-19': t('Best for big builds'),
      'medium-16': t('Start building'),
      'regular-16': t('Start building'),
      'regular-16-tall': t('To get more ideas try scanning more bricks or spread them to make more visible'),
      'medium-14': t('Key parts are on hand but decor can be missing'),
      'regular-14': t('Key parts are on hand but decor can be missing'),
      'regular-14-tall': t('To get more ideas try scanning more bricks or spread them to make more visible'),
      'regular-13': t('Start building'),
      'medium-12': t('Start building'),
      'regular-12': t('Start building'),
      'label-bold-14': `${t('Review bricks')} 48/80`,
      'label-14': '1 × 2 × 2',
      'label-12': '1 × 2 × 2',
      'label-bold-8': '48/80',
    }
    return (
      <div className={styles.type}>
        {Object.entries(samples).map(([name, text]) => (
          <p key={name}>
            <span className={name === 'label-bold-14' ? `${name} upper` : name}>{text}</span>
            <small>{name}</small>
          </p>
        ))}
      </div>
    )
  },
}
