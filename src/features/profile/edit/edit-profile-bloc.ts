import { StateHolder } from '../../../core/state-holder'
import { showToast } from '../../../design-system'
import { text } from '../../../l10n'
import type { UserProfileBloc } from '../profile-bloc'
import { nameRefusals } from './use-name-refusal'

/** Whoever types a name and leaves at once still hears that it can't be theirs. */
export class EditProfileBloc extends StateHolder<object> {
  constructor(readonly profile: UserProfileBloc) {
    super({})
    profile.usernameShown()
    this.onClose(() => profile.state.usernameStatus === 'checking' && void this.#sayRefusal())
  }

  async #sayRefusal(): Promise<void> {
    if (await this.profile.usernameDecided()) return
    const refusal = nameRefusals[this.profile.state.usernameStatus]
    if (refusal) showToast(text()(refusal))
  }
}
