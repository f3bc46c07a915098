import styles from './dots-text.module.css'

interface DotsTextProps {
  /** What is being done; dots that it ends in are left out. */
  children: string
  className?: string
}

/** "Analyzing", followed by dots that come one by one. The text keeps its place. */
export function DotsText({ children, className }: DotsTextProps) {
  return (
    <span className={className ? `${styles.text} ${className}` : styles.text}>
      {children.replace(/(\.+|…)$/, '')}
      <span aria-hidden>
        <i>.</i>
        <i>.</i>
        <i>.</i>
      </span>
    </span>
  )
}
