import type { ComponentProps, ReactNode } from 'react'
import { Icon, type IconName } from '../icon/icon'
import { Loader } from '../loader/loader'
import { Pressable } from '../pressable/pressable'
import styles from './cell.module.css'

interface CellProps extends Omit<ComponentProps<'button'>, 'value'> {
  /** An icon by its name, or a picture 24 by 24. */
  icon?: IconName | ReactNode
  /** What is chosen now, in grey at the end. */
  value?: ReactNode
  /** Red for what can't be undone. */
  tone?: 'red' | 'orange'
  /** It opens more. */
  hasArrow?: boolean
  isCentred?: boolean
  isLoading?: boolean
}

/** A row that can be tapped, 52 high. Rows that follow each other are parted by a hairline. */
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
