import { componentFamilies, componentSamples } from './sections'
import styles from './showcase.module.css'

/** Every component of the design system in all its looks. `only`: the section with this title. */
export function Showcase({ only }: { only?: string }) {
  return [...componentSamples, ...componentFamilies]
    .filter(({ title }) => !only || title === only)
    .map(({ title, background, view: View }) => (
      <section
        key={title}
        className={[styles.section, background === 'grey' && styles.grey, only && styles.singleSection]
          .filter(Boolean)
          .join(' ')}
      >
        {!only && <h2 className={styles.heading}>{title}</h2>}
        <View />
      </section>
    ))
}
