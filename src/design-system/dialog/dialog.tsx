import type { ReactNode } from 'react'
import { openOverlay, type Close } from '../overlay/overlays'
import styles from './dialog.module.css'
import { MessageBlock } from './message-block'

interface DialogProps {
  title: string
  text?: ReactNode
  /** Shown above the text; usually an `AppImage`. */
  picture?: ReactNode
  isDark?: boolean
  /** Uses smaller text and less padding. */
  isSmall?: boolean
  /** Shows two short actions side by side. */
  isInRow?: boolean
  /** The actions, as `Cell`s. */
  children: ReactNode
}

/** Question in the centre of the screen. */
export function Dialog({ title, text, picture, isDark, isSmall, isInRow, children }: DialogProps) {
  const classes = [styles.dialog, isDark && styles.dark, isInRow && styles.inRow]
  return (
    <dialog
      open
      role="alertdialog"
      aria-modal
      aria-label={title}
      tabIndex={-1}
      className={classes.filter(Boolean).join(' ')}
    >
      <MessageBlock title={title} text={text} picture={picture} isSmall={isSmall} />
      <div className={styles.actions}>{children}</div>
    </dialog>
  )
}

/**
 * Opens a dialog. Each action closes it with its result:
 *
 *     const mood = await openDialog<Mood>((close) => (
 *       <Dialog title={t('…')}><Cell isCentred onClick={() => close('fine')}>…</Cell></Dialog>
 *     ))
 */
export function openDialog<Result = void>(
  dialog: (close: Close<Result>) => ReactNode,
): Promise<Result | undefined> {
  return openOverlay<Result>((close) => <div className={styles.container}>{dialog(close)}</div>)
}
