import type { ComponentProps, ReactNode } from 'react'
import { Icon, type IconName } from '../icon/icon'
import { Loader } from '../loader/loader'
import { Pressable } from '../pressable/pressable'
import styles from './cell.module.css'

interface CellProps extends Omit<ComponentProps<'button'>, 'value'> {
  /** Name of an icon, or a picture of 24 × 24 px. */
  icon?: IconName | ReactNode
  /** Current value, shown in grey at the end of the row. */
  value?: ReactNode
  /** `red` is for actions that can't be undone. */
  tone?: 'red' | 'orange'
  /** Shows that the row opens another page or menu. */
  hasArrow?: boolean
  isCentred?: boolean
  isLoading?: boolean
}

/** Row of a list or menu that can be tapped. Adjacent rows are separated by a line. */
export function Cell({
  icon,
  value,
  tone,
  hasArrow,
  isCentred,
  isLoading,
  className,
  children,
  ...props
}: CellProps) {
  const classes = [styles.cell, tone && styles[tone], isCentred && styles.centred, className]
  return (
    <Pressable {...props} aria-busy={isLoading || undefined} className={classes.filter(Boolean).join(' ')}>
      {icon && (
        <span className={styles.icon}>{isIconName(icon) ? <Icon name={icon} size={24} /> : icon}</span>
      )}
      <span className={styles.title} data-testid="stavlinCellOption">
        {children}
      </span>
      {isLoading ? (
        <span className={styles.loader}>
          <Loader size="m" />
        </span>
      ) : (
        <>
          {value !== undefined && <span className={styles.value}>{value}</span>}
          {hasArrow && <Icon name="arrow-right-m" colour="var(--icon)" />}
        </>
      )}
    </Pressable>
  )
}

function isIconName(icon: ReactNode): icon is IconName {
  return typeof icon === 'string'
}
