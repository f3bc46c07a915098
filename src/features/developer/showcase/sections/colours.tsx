import type { Section } from '../section'
import styles from '../showcase.module.css'

const greys = [
  'black',
  'ink',
  'night',
  'ink-soft',
  'ink-muted',
  'ink-faint',
  'icon',
  'grey-4',
  'grey-3',
  'grey-2',
  'grey-1',
]
const signals = ['orange', 'pink', 'blue', 'yellow', 'red', 'green']

export const colours: Section = {
  title: 'Colours',
  view: () => (
    <>
      <div className={styles.colours}>
        {[...greys, ...signals].map((name) => (
          <figure key={name}>
            <span style={{ background: `var(--${name})` }} />
            <figcaption>{name}</figcaption>
          </figure>
        ))}
      </div>
      <div className={styles.colours}>
        {['r-s', 'r-m', 'r-l', 'r-xl'].map((name) => (
          <figure key={name}>
            <span style={{ background: 'var(--grey-2)', borderRadius: `var(--${name})` }} />
            <figcaption>{name}</figcaption>
          </figure>
        ))}
        {['lift', 'float'].map((name) => (
          <figure key={name}>
            <span style={{ boxShadow: `var(--${name})` }} />
            <figcaption>{name}</figcaption>
          </figure>
        ))}
      </div>
    </>
  ),
}
