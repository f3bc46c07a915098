import type { ReactNode, Ref } from 'react'
import styles from './puzzle-page.module.css'

interface SectionProps {
  title: string
  /** Content beside the title. */
  end?: ReactNode
  ref?: Ref<HTMLElement>
  children: ReactNode
}

export function Section({ title, end, ref, children }: SectionProps) {
  return (
    <section ref={ref} className={styles.section}>
      <div className={styles.head}>
        <h2>{title}</h2>
        {end}
      </div>
      {children}
    </section>
  )
}
