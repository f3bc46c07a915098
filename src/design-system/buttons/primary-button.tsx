import type { ComponentProps } from 'react'
import { soundFeedback } from '../../platform/sound-feedback'
import { Icon, type IconName } from '../icon/icon'
import { Loader } from '../loader/loader'
import { Pressable } from '../pressable/pressable'
import styles from './primary-button.module.css'

interface PrimaryButtonProps extends ComponentProps<'button'> {
  icon?: IconName
  /** Puts the icon after the words. */
  iconAtEnd?: boolean
  /** 56, 48 or 40 high. */
  size?: 'l' | 'm' | 's'
  /** Orange is the next step, one a screen. */
  tone?: 'orange' | 'ink' | 'grey' | 'pale' | 'white' | 'pink'
  /** As wide as its place. */
  wide?: boolean
  /** What it has started still runs: it keeps its size and takes no taps. */
  isLoading?: boolean
}

export function PrimaryButton({
  icon,
  iconAtEnd,
  size = 'l',
  tone = 'orange',
  wide,
  isLoading,
  onClick,
  className,
  children,
  ...props
}: PrimaryButtonProps) {
  const classes = [styles.button, styles[size], styles[tone], wide && styles.wide, className]
  return (
    <Pressable
      {...props}
      aria-busy={isLoading || undefined}
      className={classes.filter(Boolean).join(' ')}
      onClick={(event) => {
        if (isLoading) return
        soundFeedback.playHapticFeedback('lightImpact')
        onClick?.(event)
      }}
    >
      {isLoading && (
        <span className={styles.loader}>
          <Loader size="m" />
        </span>
      )}
      <span className={styles.content}>
        {icon && !iconAtEnd && <Icon name={icon} size={24} />}
        {children}
        {icon && iconAtEnd && <Icon name={icon} size={24} />}
      </span>
    </Pressable>
  )
}
