import type { Section } from '../section'
import styles from '../showcase.module.css'

const names = ['ink', 'ink-soft', 'ink-faint', 'icon', 'grey-4', 'grey-3', 'grey-2', 'grey-1']
const signals = ['orange', 'pink', 'blue', 'yellow', 'red', 'green']

export const colours: Section = {
  title: 'Colours',
  view: () => (
    <div className={styles.colours}>
      {[...names, ...signals].map((name) => (
        <figure key={name}>
          <span style={{ background: `var(--${name})` }} />
          <figcaption>{name}</figcaption>
        </figure>
      ))}
    </div>
  ),
}
