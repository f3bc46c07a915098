import type { Tab } from '../../core/navigation/navigator'
import type { Text } from '../../l10n'

export const tabNames: Record<Tab, Text> = {
  workshop: 'Workshop',
  ideas: 'Ideas',
  puzzles: 'Puzzles',
  network: 'Feed',
  profile: 'Profile',
}
