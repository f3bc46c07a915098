import { useEffect, useEffectEvent, useRef, type ReactNode } from 'react'
import { watchKeyboard } from '../../platform/keyboard'
import { openOverlay, type Close } from '../overlay/overlays'
import { dragToClose } from './drag-to-close'
import styles from './sheet.module.css'

interface SheetOptions {
  /** Accessible name of the sheet. */
  label: string
  background?: 'white' | 'grey' | 'ink' | 'black'
  /** Uses the full height of the screen, even if the content is small. */
  isFullHeight?: boolean
  testId?: string
}

/**
 * Opens a sheet at the bottom of the screen, which the user can drag down to close:
 *
 *     const size = await openSheet<Size>((close) => <SizeChoice onChosen={close} />, { label: t('Size') })
 */
export function openSheet<Result = void>(
  content: (close: Close<Result>) => ReactNode,
  options: SheetOptions,
): Promise<Result | undefined> {
  return openOverlay<Result>((close) => (
    <Sheet {...options} onClose={() => close()}>
      {content(close)}
    </Sheet>
  ))
}

interface SheetProps extends Omit<SheetOptions, 'background'> {
  /** `none`: the content has its own background. */
  background?: SheetOptions['background'] | 'none'
  onClose: () => void
  children: ReactNode
}

export function Sheet({ label, background = 'white', isFullHeight, testId, onClose, children }: SheetProps) {
  const sheet = useRef<HTMLDialogElement>(null)
  const close = useEffectEvent(onClose)
  useEffect(() => (sheet.current ? dragToClose(sheet.current, () => close()) : undefined), [])
  useEffect(
    () => watchKeyboard((height) => sheet.current?.style.setProperty('--keyboard', `${height}px`)),
    [],
  )

  return (
    <dialog
      ref={sheet}
      open
      aria-modal
      aria-label={label}
      tabIndex={-1}
      data-testid={testId}
      className={[styles.sheet, styles[background], isFullHeight && styles.tall].filter(Boolean).join(' ')}
    >
      {background !== 'none' && (
        <button type="button" tabIndex={-1} aria-hidden className={styles.handle} onClick={onClose} />
      )}
      <div className={styles.content}>{children}</div>
    </dialog>
  )
}
