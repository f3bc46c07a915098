import type { ComponentProps } from 'react'
import styles from './select.module.css'

interface SelectProps extends Omit<ComponentProps<'select'>, 'value' | 'onChange'> {
  label: string
  options: readonly string[]
  value: string
  onChange: (choice: string) => void
}

/** Drop-down list that uses the phone's own menu. */
export function Select({ label, options, onChange, className, ...props }: SelectProps) {
  return (
    <label className={className ? `${styles.field} ${className}` : styles.field}>
      {label}
      <select {...props} className={styles.select} onChange={(event) => onChange(event.target.value)}>
        {options.map((choice) => (
          <option key={choice}>{choice}</option>
        ))}
      </select>
    </label>
  )
}
