import { type ComponentProps, useState } from 'react'
import { useText } from '../../l10n'
import { IconButton } from './icon-button'

/** Shows that the server is at work, until it has answered. */
export type WithLoader = <Result>(promise: Promise<Result>) => Promise<Result>

interface MenuButtonProps extends Omit<ComponentProps<'button'>, 'onClick'> {
  size?: number
  /** Opens the menu, and does what is chosen in it. */
  onOpen: (withLoader: WithLoader) => Promise<unknown>
}

/** Three dots that lead to more. What is chosen there goes on in them, as its sheet has closed already. */
export function MenuButton({ onOpen, ...props }: MenuButtonProps) {
  const t = useText()
  const [isBusy, setBusy] = useState(false)
  const withLoader: WithLoader = async (promise) => {
    setBusy(true)
    try {
      return await promise
    } finally {
      setBusy(false)
    }
  }
  return (
    <IconButton
      {...props}
      icon="menu-m"
      label={t('More...')}
      isLoading={isBusy}
      onClick={() => void onOpen(withLoader)}
    />
  )
}
