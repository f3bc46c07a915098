import { useText } from '../../../../l10n'
import type { Section } from '../section'
import styles from '../showcase.module.css'

export const type: Section = {
  title: 'Type',
  view: function Type() {
    const t = useText()
    return (
      <div className={styles.type}>
        <span className="serif-48">{t('Three in a row')}</span>
        <small>48</small>
        <span className="regular-35">{t('Rebuild your sets ')}</span>
        <small>35</small>
        <span className="medium-27">{t('Pick your way to build')}</span>
        <small>27</small>
        <span className="medium-23">{t('Choose color')}</span>
        <small>23</small>
        <span className="medium-19">{t('Best for big builds')}</span>
        <small>19</small>
        <span className="medium-16">{t('Start building')}</span>
        <small>16</small>
        <span className="regular-14 faint">{t('Key parts are on hand but decor can be missing')}</span>
        <small>14</small>
        <span className="label-bold-14 upper">{t('Review bricks')} 48/80</span>
        <small>14</small>
        <span className="label-12">1 × 2 × 2</span>
        <small>12</small>
      </div>
    )
  },
}
