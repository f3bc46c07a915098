import type { ReactNode } from 'react'
import { useText } from '../../l10n'
import { Cell } from '../cell/cell'
import { DestructiveCell } from '../cell/destructive-cell'
import { Dialog, openDialog } from './dialog'

interface ConfirmDialogOptions {
  title: string
  text?: ReactNode
  /** Names the action in one or two words. */
  confirmLabel: string
  /** Default: "Cancel". */
  cancelLabel?: string
  /** Whether the action can't be undone. If so, its button is red, and disabled for a moment. */
  isDestructive?: boolean
  isDark?: boolean
  isInRow?: boolean
  actionTestId?: string
}

/** Asks the user to confirm an action. Returns whether they confirmed it. */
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
