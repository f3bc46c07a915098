import { FinalCell } from '../cell/final-cell'
import { MessageBlock } from '../dialog/message-block'
import { openActionMenu } from './action-menu'

interface Question {
  title: string
  text: string
  /** What happens on yes, in a word or two. */
  action: string
  actionTestId: string
}

/** Asks at the bottom edge, where the tap was that wants something gone; gives whether the user still wants it. */
export async function openConfirmMenu({ title, text, action, actionTestId }: Question): Promise<boolean> {
  const isWanted = await openActionMenu<boolean>(
    (close) => (
      <FinalCell isCentred tone="red" data-testid={actionTestId} onClick={() => close(true)}>
        {action}
      </FinalCell>
    ),
    { label: title, header: <MessageBlock title={title} text={text} /> },
  )
  return isWanted ?? false
}
