import { DestructiveCell } from '../cell/destructive-cell'
import { MessageBlock } from '../dialog/message-block'
import { openActionMenu } from './action-menu'

interface ConfirmMenuOptions {
  title: string
  text: string
  /** Names the action in one or two words. */
  confirmLabel: string
  actionTestId: string
}

/**
 * Asks the user to confirm a destructive action, in a menu at the bottom of the screen. Returns whether they
 * confirmed it.
 */
export async function openConfirmMenu({
  title,
  text,
  confirmLabel,
  actionTestId,
}: ConfirmMenuOptions): Promise<boolean> {
  const isConfirmed = await openActionMenu<boolean>(
    (close) => (
      <DestructiveCell isCentred tone="red" data-testid={actionTestId} onClick={() => close(true)}>
        {confirmLabel}
      </DestructiveCell>
    ),
    { label: title, header: <MessageBlock title={title} text={text} /> },
  )
  return isConfirmed ?? false
}
