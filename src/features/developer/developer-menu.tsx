import { sessionPreference } from '../../core/session/session'
import { userIdPreference } from '../../core/session/auth-bloc'
import type { PickServices } from '../../core/services'
import { appEnvPreference, sandboxPreference } from '../../core/settings/app-config'
import { Cell, Dialog, MessageBlock, openActionMenu, openDialog } from '../../design-system'
import { soundFeedback } from '../../platform/sound-feedback'

const title = 'Switch between production/development API and enabling/disabling sandbox user'
const subtitle = 'Application must be restarted right after selection to take effect'

/** Opens a menu with settings for testers. All of them except for the language menu restart the app. */
export async function openDeveloperMenu(
  services: PickServices<'config' | 'preferences' | 'settings'>,
): Promise<void> {
  const { config, preferences, settings } = services
  soundFeedback.playHapticFeedback('lightImpact')
  const changes: readonly [label: string, change: () => void][] = [
    [
      `Current API:   ${config.environment}`,
      () =>
        preferences.set(appEnvPreference, config.environment === 'production' ? 'development' : 'production'),
    ],
    [
      `Sandbox user is:   ${config.sandbox ? 'Enabled' : 'Disabled'}`,
      () => preferences.set(sandboxPreference, !config.sandbox),
    ],
    // Keeps the session: without it, the user would lose access to their data on the server.
    ['Clear cache', () => preferences.clear([sessionPreference, userIdPreference])],
  ]
  const change = await openActionMenu<() => void>(
    (close) => (
      <>
        {changes.map(([label, apply]) => (
          <Cell key={label} isCentred onClick={() => close(apply)}>
            {label}
          </Cell>
        ))}
        <Cell
          isCentred
          onClick={() => {
            settings.toggleLanguageMenu()
            close()
          }}
        >
          {settings.state.showLanguageMenu ? 'Hide floating language menu' : 'Show floating language menu'}
        </Cell>
      </>
    ),
    { label: title, header: <MessageBlock title={title} text={subtitle} isSmall /> },
  )
  if (!change) return
  change()
  await openDialog((close) => (
    <Dialog title="Now one need to restart the application" text="Press ok to exit now">
      <Cell isCentred tone="red" onClick={() => close()}>
        Ok
      </Cell>
    </Dialog>
  ))
  location.reload()
}
