import type { ComponentProps } from 'react'
import styles from './switch.module.css'

interface SwitchProps extends Omit<ComponentProps<'input'>, 'type' | 'role' | 'checked' | 'onChange'> {
  on: boolean
  onChange: (on: boolean) => void
}

/** Needs an accessible name: either a surrounding `label` or an `aria-label`. */
export function Switch({ on, onChange, className, ...props }: SwitchProps) {
  return (
    <input
      {...props}
      type="checkbox"
      role="switch"
      checked={on}
      aria-checked={on}
      onChange={(event) => onChange(event.target.checked)}
      className={className ? `${styles.switch} ${className}` : styles.switch}
    />
  )
}
