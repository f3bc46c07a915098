import type { CSSProperties, ReactNode } from 'react'
import { AppImage, Icon, Pressable } from '../../design-system'
import styles from './tip-card.module.css'

interface TipCardProps {
  text: ReactNode
  picture?: string
  isDark?: boolean
  /**
   * Target of the arrow: a button of the tab bar below the card, or a mode tab above it. Both are counted
   * from 0.
   */
  pointsAt: { readonly tabIndex: number } | { readonly modeIndex: number }
  onTap: () => void
  /** Shown at the end of the card, such as the mascot. */
  children: ReactNode
}

/** Tip with an arrow that points at the tab it opens. */
export function TipCard({ text, picture, isDark, pointsAt, onTap, children }: TipCardProps) {
  const isAbove = 'modeIndex' in pointsAt
  const targetIndex = isAbove ? pointsAt.modeIndex : pointsAt.tabIndex
  return (
    <Pressable
      className={styles.tip}
      data-dark={isDark || undefined}
      data-arrow={isAbove ? 'above' : 'below'}
      style={{ '--target-index': targetIndex } as CSSProperties}
      onClick={onTap}
    >
      {picture && (
        <AppImage src={picture} alt="" fit="cover" width={50} height={50} className={styles.picture} />
      )}
      <span className={styles.text}>{text}</span>
      {children}
      <Icon name="motivator_ic" className={styles.arrow} />
    </Pressable>
  )
}
