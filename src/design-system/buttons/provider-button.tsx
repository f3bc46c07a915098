import type { ComponentProps, CSSProperties } from 'react'
import { Icon, type IconName } from '../icon/icon'
import { Pressable } from '../pressable/pressable'
import styles from './provider-button.module.css'

interface ProviderButtonProps extends ComponentProps<'button'> {
  icon: IconName
  /** The provider's own. */
  colour: string
}

/** Leads to somebody else's service, in its colour. */
export function ProviderButton({ icon, colour, className, children, ...props }: ProviderButtonProps) {
  return (
    <Pressable
      {...props}
      className={className ? `${styles.button} ${className}` : styles.button}
      style={{ '--provider': colour } as CSSProperties}
    >
      <span className={styles.icon}>
        <Icon name={icon} size={24} colour="var(--white)" />
      </span>
      {children}
    </Pressable>
  )
}
