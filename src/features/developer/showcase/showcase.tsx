import { componentFamilies, componentSamples } from './sections'
import styles from './showcase.module.css'

/**
 * Renders every component of the design system in all its variants. `only`: title of a single section to
 * render.
 */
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
