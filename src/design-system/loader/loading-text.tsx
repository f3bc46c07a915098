import styles from './loading-text.module.css'

/** "Analyzing", followed by dots that come one by one in place of its own. The text keeps its place. */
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
