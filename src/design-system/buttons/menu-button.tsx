import { type ComponentProps, useState } from 'react'
import { useText } from '../../l10n'
import { IconButton } from './icon-button'

/** Shows a loader in the menu button until the promise has settled. */
export type WithLoader = <Result>(promise: Promise<Result>) => Promise<Result>

interface MenuButtonProps extends Omit<ComponentProps<'button'>, 'onClick'> {
  size?: number
  /** Opens the menu and runs the chosen action. Actions that take time are wrapped in `withLoader`. */
  onOpen: (withLoader: WithLoader) => Promise<unknown>
}

/**
 * A button with three dots that opens a menu. It also shows the loader of the chosen action, because the menu
 * has closed by then.
 */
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
