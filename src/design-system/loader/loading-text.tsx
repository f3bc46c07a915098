import styles from './loading-text.module.css'

/** Text such as "Analyzing", with three animated dots instead of its own. The text itself doesn't move. */
export function LoadingText({ children }: { children: string }) {
  return (
    <span className={styles.text}>
      {children.replace(/(\.+|…)$/, '')}
      <span aria-hidden>
        <i>.</i>
        <i>.</i>
        <i>.</i>
      </span>
    </span>
  )
}
