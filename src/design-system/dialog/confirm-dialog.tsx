import type { ReactNode } from 'react'
import { useText } from '../../l10n'
import { Cell } from '../cell/cell'
import { DestructiveCell } from '../cell/destructive-cell'
import { Dialog, openDialog } from './dialog'

interface ConfirmDialogOptions {
  title: string
  text?: ReactNode
  /** What happens on yes, in a word or two. */
  confirmLabel: string
  /** "Cancel" when absent. */
  cancelLabel?: string
  /** What can't be undone is red. */
  isDestructive?: boolean
  isDark?: boolean
  isInRow?: boolean
  actionTestId?: string
}

/** Asks before something is done; gives whether the user wants it. */
export async function openConfirmDialog(options: ConfirmDialogOptions): Promise<boolean> {
  return (await openDialog<boolean>((close) => <ConfirmDialog {...options} onResult={close} />)) ?? false
}

export function ConfirmDialog({
  confirmLabel,
  cancelLabel,
  isDestructive,
  actionTestId,
  onResult,
  ...dialog
}: ConfirmDialogOptions & { onResult: (isConfirmed: boolean) => void }) {
  const t = useText()
  const ActionCell = isDestructive ? DestructiveCell : Cell
  const confirmCell = (
    <ActionCell
      isCentred
      tone={isDestructive ? 'red' : undefined}
      data-testid={actionTestId}
      onClick={() => onResult(true)}
    >
      {confirmLabel}
    </ActionCell>
  )
  const cancelCell = (
    <Cell isCentred onClick={() => onResult(false)}>
      {cancelLabel ?? t('Cancel')}
    </Cell>
  )
  return (
    <Dialog {...dialog}>
      {dialog.isInRow ? cancelCell : confirmCell}
      {dialog.isInRow ? confirmCell : cancelCell}
    </Dialog>
  )
}
