import type { ReactNode } from 'react'
import { Switch } from '../indicators/switch'
import styles from './cell.module.css'

interface SwitchCellProps {
  on: boolean
  onChange: (on: boolean) => void
  children: ReactNode
}

/** Row with a switch, to be used among `Cell`s. */
export function SwitchCell({ children, ...state }: SwitchCellProps) {
  return (
    <label className={styles.cell}>
      <span className={styles.title}>{children}</span>
      <Switch {...state} className={styles.switch} />
    </label>
  )
}
