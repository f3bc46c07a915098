import { StateHolder } from '../../../core/state-holder'
import { showToast } from '../../../design-system'
import { getText } from '../../../l10n'
import type { UserProfileBloc } from '../profile-bloc'
import { nameErrors } from './use-name-error'

/**
 * State of the page for editing the profile. If the user leaves while the username is still being checked, a
 * toast shows the error if there is one.
 */
export class EditProfileBloc extends StateHolder<object> {
  constructor(readonly profile: UserProfileBloc) {
    super({})
    profile.resetUsernameStatus()
    this.onClose(() => profile.state.usernameStatus === 'checking' && void this.#showNameError())
  }

  async #showNameError(): Promise<void> {
    if (await this.profile.confirmUsername()) return
    const message = nameErrors[this.profile.state.usernameStatus]
    if (message) showToast(getText()(message))
  }
}
