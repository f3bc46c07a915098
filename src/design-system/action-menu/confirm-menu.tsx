import { DestructiveCell } from '../cell/destructive-cell'
import { MessageBlock } from '../dialog/message-block'
import { openActionMenu } from './action-menu'

interface ConfirmMenuOptions {
  title: string
  text: string
  /** What happens on yes, in a word or two. */
  confirmLabel: string
  actionTestId: string
}

/** Asks at the bottom edge, where the tap was that wants something gone; gives whether the user still wants it. */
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
