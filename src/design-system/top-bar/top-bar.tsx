import type { ReactNode } from 'react'
import { useText } from '../../l10n'
import { IconButton } from '../buttons/icon-button'
import styles from './top-bar.module.css'

interface TopBarProps {
  title?: ReactNode
  onBack?: () => void
  backTestId?: string
  /** Buttons at the right end; usually `IconButton`s. */
  children?: ReactNode
  className?: string
}

/** Bar at the top of a page, with a title and a back button. */
export function TopBar({
  title,
  onBack,
  backTestId = 'stavlinNavbarBackButton',
  children,
  className,
}: TopBarProps) {
  const t = useText()
  return (
    <header className={className ? `${styles.bar} ${className}` : styles.bar}>
      <div className={styles.side}>
        {onBack && <IconButton icon="back-m" label={t('Back')} data-testid={backTestId} onClick={onBack} />}
      </div>
      {title ? <h1 className={styles.title}>{title}</h1> : <span />}
      <div className={`${styles.side} ${styles.end}`}>{children}</div>
    </header>
  )
}
