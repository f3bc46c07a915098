import { useStateOf } from '../../../core/use-state-of'
import { type Text, useText } from '../../../l10n'
import type { UserProfileBloc } from '../profile-bloc'

type Status = UserProfileBloc['state']['usernameStatus']

/** What is wrong with the name that was typed. */
export const nameErrors: Partial<Record<Status, Text>> = {
  taken: 'This name is already taken',
  invalid: 'A name has up to 30 characters, and not only digits',
  forbidden: 'This account can no longer show anything to others',
  failed: 'Something went wrong. Try again',
}

/** Nothing to say about an empty one but that it can't be. */
export function useNameError(profile: UserProfileBloc): string | undefined {
  const t = useText()
  const status = useStateOf(profile, ({ usernameStatus }) => usernameStatus)
  const message = nameErrors[status]
  return status === 'empty' ? '' : message && t(message)
}
