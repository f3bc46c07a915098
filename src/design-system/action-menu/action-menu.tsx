import type { ReactNode } from 'react'
import { useText } from '../../l10n'
import { PrimaryButton } from '../buttons/primary-button'
import { openOverlay, type Close } from '../overlay/overlays'
import { Sheet } from '../sheet/sheet'
import styles from './action-menu.module.css'

interface ActionMenuOptions {
  /** Accessible name of the menu. */
  label: string
  /** Describes what the actions apply to; usually a `MessageBlock`. */
  header?: ReactNode
  /** Default: "Cancel". */
  closeLabel?: string
  isDark?: boolean
  testId?: string
}

/**
 * Opens a menu at the bottom of the screen. Each action is a `Cell` that closes the menu with its result:
 *
 *     const choice = await openActionMenu<'share' | 'report'>(
 *       (close) => <Cell icon="share-m" onClick={() => close('share')}>{t('Share')}</Cell>, { label: idea.name })
 */
export function openActionMenu<Result = void>(
  actions: (close: Close<Result>) => ReactNode,
  options: ActionMenuOptions,
): Promise<Result | undefined> {
  return openOverlay<Result>((close) => (
    <Sheet background="none" label={options.label} onClose={() => close()}>
      <ActionMenu {...options} onClose={() => close()}>
        {actions(close)}
      </ActionMenu>
    </Sheet>
  ))
}

export function ActionMenu({
  header,
  closeLabel,
  isDark,
  testId,
  onClose,
  children,
}: Omit<ActionMenuOptions, 'label'> & { onClose: () => void; children: ReactNode }) {
  const t = useText()
  return (
    <div className={styles.menu} data-testid={testId}>
      <div className={isDark ? `${styles.panel} ${styles.dark}` : styles.panel}>
        {header}
        <div className={header ? styles.lined : undefined}>{children}</div>
      </div>
      <PrimaryButton
        wide
        tone={isDark ? 'ink' : 'white'}
        data-testid="stavlinBottomMenuCloseButton"
        onClick={onClose}
      >
        {closeLabel ?? t('Cancel')}
      </PrimaryButton>
    </div>
  )
}
