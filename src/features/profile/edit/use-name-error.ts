import { useStateOf } from '../../../core/use-state-of'
import { type Text, useText } from '../../../l10n'
import type { UserProfileBloc } from '../profile-bloc'

type Status = UserProfileBloc['state']['usernameStatus']

/** Error messages for the username field. */
export const nameErrors: Partial<Record<Status, Text>> = {
  taken: 'This name is already taken',
  invalid: 'A name has up to 30 characters, and not only digits',
  forbidden: 'This account can no longer show anything to others',
  failed: 'Something went wrong. Try again',
}

/** Returns an empty string for an empty name, which is an error that needs no message. */
export function useNameError(profile: UserProfileBloc): string | undefined {
  const t = useText()
  const status = useStateOf(profile, ({ usernameStatus }) => usernameStatus)
  const message = nameErrors[status]
  return status === 'empty' ? '' : message && t(message)
}
