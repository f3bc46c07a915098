import type { ReactNode } from 'react'
import { useText } from '../../l10n'
import { Cell } from '../cell/cell'
import { FinalCell } from '../cell/final-cell'
import { Dialog, openDialog } from './dialog'

interface Question {
  title: string
  text?: ReactNode
  /** What happens on yes, in a word or two. */
  action: string
  /** "Cancel" when absent. */
  refusal?: string
  /** What can't be undone is red. */
  isDestructive?: boolean
  isDark?: boolean
  isInRow?: boolean
  actionTestId?: string
}

/** Asks before something is done; gives whether the user wants it. */
export async function openConfirmDialog(question: Question): Promise<boolean> {
  return (await openDialog<boolean>((close) => <ConfirmDialog {...question} onAnswer={close} />)) ?? false
}

export function ConfirmDialog({
  action,
  refusal,
  isDestructive,
  actionTestId,
  onAnswer,
  ...dialog
}: Question & { onAnswer: (isWanted: boolean) => void }) {
  const t = useText()
  const Answer = isDestructive ? FinalCell : Cell
  const yes = (
    <Answer
      isCentred
      tone={isDestructive ? 'red' : undefined}
      data-testid={actionTestId}
      onClick={() => onAnswer(true)}
    >
      {action}
    </Answer>
  )
  const no = (
    <Cell isCentred onClick={() => onAnswer(false)}>
      {refusal ?? t('Cancel')}
    </Cell>
  )
  return (
    <Dialog {...dialog}>
      {dialog.isInRow ? no : yes}
      {dialog.isInRow ? yes : no}
    </Dialog>
  )
}
