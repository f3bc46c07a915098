import type { ComponentProps, CSSProperties } from 'react'
import { Icon, type IconName } from '../icon/icon'
import { Loader } from '../loader/loader'
import { Pressable } from '../pressable/pressable'
import styles from './provider-button.module.css'

interface ProviderButtonProps extends ComponentProps<'button'> {
  icon: IconName
  /** The provider's own. */
  colour: string
  /** The service, or what follows it, takes its time. */
  isLoading?: boolean
}

/** Leads to somebody else's service, in its colour. */
export function ProviderButton({
  icon,
  colour,
  isLoading,
  className,
  children,
  ...props
}: ProviderButtonProps) {
  return (
    <Pressable
      {...props}
      aria-busy={isLoading || undefined}
      className={className ? `${styles.button} ${className}` : styles.button}
      style={{ '--provider': colour } as CSSProperties}
    >
      <span className={styles.icon}>
        {isLoading ? <Loader size="m" /> : <Icon name={icon} size={24} colour="var(--white)" />}
      </span>
      {children}
    </Pressable>
  )
}
