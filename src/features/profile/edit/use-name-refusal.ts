import { useStateOf } from '../../../core/use-state-of'
import { useText } from '../../../l10n'
import type { UserProfileBloc } from '../profile-bloc'

/** What is wrong with the name that was typed; nothing to say about an empty one but that it can't be. */
export function useNameRefusal(profile: UserProfileBloc): string | undefined {
  const t = useText()
  const status = useStateOf(profile, ({ usernameStatus }) => usernameStatus)
  const refusals: Partial<Record<typeof status, string>> = {
    empty: '',
    taken: t('This name is already taken'),
    refused: t('A name has up to 30 characters, and not only digits'),
    failed: t('Something went wrong. Try again'),
  }
  return refusals[status]
}
