import type { ComponentProps, CSSProperties } from 'react'
import { Icon, type IconName } from '../icon/icon'
import { Loader } from '../loader/loader'
import { Pressable } from '../pressable/pressable'
import styles from './provider-button.module.css'

interface ProviderButtonProps extends ComponentProps<'button'> {
  icon: IconName
  /** Brand colour of the provider. */
  colour: string
  /** Shows a loader while the user signs in. */
  isLoading?: boolean
}

/** Button in the brand colour of an external service, for signing in with it. */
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
