import type { Section } from './section'
import { buttons } from './sections/buttons'
import { cells } from './sections/cells'
import { colours } from './sections/colours'
import { device } from './sections/device'
import { fields } from './sections/fields'
import { guides } from './sections/guides'
import { icons } from './sections/icons'
import { lists } from './sections/lists'
import { loading } from './sections/loading'
import { messages } from './sections/messages'
import { motion } from './sections/motion'
import { overlays } from './sections/overlays'
import { parts } from './sections/parts'
import { type } from './sections/type'

/** In the order of the page. */
export const sections: readonly Section[] = [
  type,
  colours,
  icons,
  buttons,
  fields,
  cells,
  messages,
  loading,
  parts,
  lists,
  motion,
  overlays,
  guides,
  device,
]
