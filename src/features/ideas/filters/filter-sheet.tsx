import type { CSSProperties, ReactNode } from 'react'
import { Icon, Pressable } from '../../../design-system'
import { useText } from '../../../l10n'
import styles from './filter-sheet.module.css'

interface FilterSheetProps {
  title: ReactNode
  /** Explains the chosen option. */
  description: string
  onShow: () => void
  children: ReactNode
}

/** Sheet with one bar for each option. The choice applies only after a tap on "Show". */
export function FilterSheet({ title, description, onShow, children }: FilterSheetProps) {
  const t = useText()
  return (
    <div className={styles.sheet}>
      {title}
      {children}
      <p className={styles.description} aria-live="polite">
        {description}
      </p>
      <Pressable className={styles.show} data-testid="ideasFilterShowBtn" onClick={onShow}>
        {t('Show')}
      </Pressable>
    </div>
  )
}

interface FilterBarButtonProps {
  label: string
  /** Text on the bar with its range of parts, such as "<75" or ">0%". */
  range: string
  height: number
  isChosen: boolean
  /** Whether another bar is chosen whose range includes this one. Both bars then have the same colour. */
  isIncluded?: boolean
  /** How far the bar's left edge is indented, in pixels. Overlapping bars each start further to the right. */
  offset?: number
  testId: string
  onTap: () => void
}

export function FilterBarButton(props: FilterBarButtonProps) {
  const { label, range, height, isChosen, isIncluded, offset, testId, onTap } = props
  return (
    <Pressable
      className={styles.bar}
      aria-pressed={isChosen}
      data-included={isChosen || isIncluded || undefined}
      data-testid={testId}
      style={{ '--height': `${height}px`, '--offset': `${offset ?? 0}px` } as CSSProperties}
      onClick={onTap}
    >
      <span>{label}</span>
      <span className={styles.range}>{range}</span>
      {isChosen && <Icon name="checkmark-m" className={styles.check} />}
    </Pressable>
  )
}
