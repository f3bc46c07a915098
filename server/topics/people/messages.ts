import { translate } from '../../language'
import type { LocalisedMessage } from '../../push'
import type { PomActivityKey } from '../../schema.generated'

/** Creates the push message about an activity. */
export function activityMessage(
  key: PomActivityKey,
  actor: { readonly id: string; readonly username: string },
  subject: string,
): LocalisedMessage {
  const isFollow = key === 'USER_FOLLOWING'
  return (language) => ({
    notification: {
      title: `@${actor.username}`,
      body: translate(isFollow ? 'started following you' : 'liked your photo', language),
    },
    data: { deep_link: isFollow ? `stavlin://profile/${actor.id}` : `stavlin://publication/${subject}` },
  })
}
