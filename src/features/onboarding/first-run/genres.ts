import type { Text } from '../../../l10n'
import diver from './pictures/deep-sea-diver.webp'
import boat from './pictures/dragon-boat.webp'
import car from './pictures/fast-frida.webp'
import fox from './pictures/fox.webp'
import plane from './pictures/plane.webp'
import plant from './pictures/snappy.webp'
import monster from './pictures/sock-monster.webp'
import robot from './pictures/toast-robot.webp'
import castle from './pictures/two-tower-castle.webp'

interface Genre {
  readonly title: Text
  readonly picture: string
  /** Background of the picture once the user has chosen the genre. */
  readonly colour: string
}

/** What the user may like to build, in the order on the screen. */
export const genres = {
  cars: { title: 'Cars', picture: car, colour: '#ffb100' },
  animals: { title: 'Animals', picture: fox, colour: '#02754f' },
  robots: { title: 'Robots', picture: robot, colour: '#fc6bbb' },
  planes: { title: 'Planes', picture: plane, colour: '#1975d6' },
  characters: { title: 'Characters', picture: diver, colour: '#8159d1' },
  buildings: { title: 'Buildings', picture: castle, colour: '#ffb100' },
  monsters: { title: 'Monsters', picture: monster, colour: '#9ccc3c' },
  plants: { title: 'Plants', picture: plant, colour: '#fc6bbb' },
  ships: { title: 'Ships', picture: boat, colour: '#2bb3c9' },
} as const satisfies Record<string, Genre>

export type GenreName = keyof typeof genres
