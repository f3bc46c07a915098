import type { CSSProperties } from 'react'
import type { ScanMode } from '../../core/models/scan-mode'
import { Icon, type IconName, Pressable } from '../../design-system'
import styles from './source-icon.module.css'

const icons: Record<ScanMode, IconName> = {
  single: 'single-data-source',
  collection: 'collection-data-source',
  multiscan: 'multiscan-data-source',
}

interface PartsSourceIconProps {
  mode: ScanMode
  /** Width and height in pixels. */
  size?: number
  className?: string
}

/** Icon of a source, shown where there are no pictures of its bricks. */
export function PartsSourceIcon({ mode, size = 40, className }: PartsSourceIconProps) {
  return (
    <span
      className={className ? `${styles.icon} ${className}` : styles.icon}
      style={{ '--size': `${size}px` } as CSSProperties}
      aria-hidden
    >
      <Icon name={icons[mode]} size={Math.round(size * (size > 60 ? 0.53 : 0.6))} />
    </span>
  )
}

interface PartsSourceButtonProps extends PartsSourceIconProps {
  label: string
  onTap: () => void
}

/** A large pulsing `PartsSourceIcon` that starts the next step, such as the first scan. */
export function PartsSourceButton({ label, onTap, className, ...icon }: PartsSourceButtonProps) {
  return (
    <Pressable
      className={className ? `${styles.button} ${className}` : styles.button}
      aria-label={label}
      onClick={onTap}
    >
      <PartsSourceIcon {...icon} />
    </Pressable>
  )
}
