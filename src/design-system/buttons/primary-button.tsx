import type { ComponentProps } from 'react'
import { soundFeedback } from '../../platform/sound-feedback'
import { Icon, type IconName } from '../icon/icon'
import { Loader } from '../loader/loader'
import { Pressable } from '../pressable/pressable'
import styles from './primary-button.module.css'

interface PrimaryButtonProps extends ComponentProps<'button'> {
  icon?: IconName
  /** Places the icon after the label. */
  iconAtEnd?: boolean
  /** Height: 56, 48 or 40 px. */
  size?: 'l' | 'm' | 's'
  /** `orange` is for the main action and appears only once per screen. */
  tone?: 'orange' | 'ink' | 'grey' | 'pale' | 'white' | 'pink'
  /** Fills the available width. */
  wide?: boolean
  /** Shows a loader and ignores taps. The button keeps its size. */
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
