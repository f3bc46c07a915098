import { Icon } from '../icon/icon'
import styles from './marks.module.css'

/** Radio button of a row. Screen readers ignore it, so the row has to say whether it is selected. */
export function RadioMark({ chosen }: { chosen: boolean }) {
  return (
    <span className={styles.mark} data-state={chosen ? 'chosen' : 'unchosen'} aria-hidden>
      <i />
    </span>
  )
}

/** Shows the progress towards `target`: not started, in progress or complete. */
export function ProgressMark({ count, target }: { count: number; target: number }) {
  const state = count >= target ? 'done' : count > 0 ? 'begun' : 'none'
  return (
    <span className={styles.mark} data-state={state} aria-hidden>
      {state === 'begun' ? <i /> : <Icon name="checkmark-s" size={16} />}
    </span>
  )
}
