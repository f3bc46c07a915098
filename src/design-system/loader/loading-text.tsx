import styles from './loading-text.module.css'

/**
 * Text with three animated dots at the end, such as "Analyzing…". Hidden dots keep their space, so that the
 * text doesn't move.
 */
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
