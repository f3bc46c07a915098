import { Icon } from '../icon/icon'
import styles from './marks.module.css'

/** The round mark of one choice among several. Its row tells a screen reader what is chosen. */
export function RadioMark({ chosen }: { chosen: boolean }) {
  return (
    <span className={styles.mark} data-state={chosen ? 'chosen' : 'unchosen'} aria-hidden>
      <i />
    </span>
  )
}

/** How far a count has come: not begun, on its way, or there. The numbers stand beside it. */
export function ProgressMark({ count, target }: { count: number; target: number }) {
  const state = count >= target ? 'done' : count > 0 ? 'begun' : 'none'
  return (
    <span className={styles.mark} data-state={state} aria-hidden>
      {state === 'begun' ? <i /> : <Icon name="checkmark-s" size={16} />}
    </span>
  )
}
