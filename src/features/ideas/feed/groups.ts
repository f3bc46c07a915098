import type { IconName } from '../../../design-system'
import type { Text } from '../../../l10n'
import type { IdeasGroup } from './api'

/**
 * Groups for which the app has an icon and a translated name. Others use the image and name from the server.
 */
const builtInGroups: Readonly<Record<string, { readonly name: Text; readonly icon: IconName }>> = {
  recent: { name: 'Recent', icon: 'genre_recent' },
  saved: { name: 'Saved', icon: 'genre_saved' },
  animals: { name: 'Animals', icon: 'genre-animals' },
  buildings: { name: 'Buildings', icon: 'genre-buildings' },
  cars: { name: 'Cars', icon: 'genre-cars' },
  characters: { name: 'Characters', icon: 'genre-characters' },
  monsters: { name: 'Monsters', icon: 'genre-monsters' },
  planes: { name: 'Planes', icon: 'genre-planes' },
  plants: { name: 'Plants', icon: 'genre-plants' },
  robots: { name: 'Robots', icon: 'genre-robots' },
  ships: { name: 'Ships', icon: 'genre-ships' },
}

export function builtInGroup({ id }: IdeasGroup) {
  return Object.hasOwn(builtInGroups, id) ? builtInGroups[id] : undefined
}
